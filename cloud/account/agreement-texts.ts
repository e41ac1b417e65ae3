export type Section = { readonly heading: string; readonly text: string };

export type Agreement = {
  readonly id: string;
  readonly title: string;
  readonly createTime: number;
  readonly sections: readonly Section[];
};

export const agreements: readonly Agreement[] = [
  {
    id: "1",
    title: "用户服务协议",
    createTime: Date.UTC(2025, 5, 1),
    sections: [
      {
        heading: "这是测试服务",
        text: "您现在连接的是 Kestrova 的试用服务。它运行在开发者自己的电脑上，只用来试用和测试，不是正式服务，也不收费。",
      },
      {
        heading: "Kestrova 能做什么",
        text: "Kestrova 用语音告诉您摄像头看到了什么，为您朗读文字，带您步行或坐公交地铁，也可以回答您的提问。",
      },
      {
        heading: "请注意安全",
        text: "识别、导航和红绿灯的结果都可能出错，只能作参考。走路时，请继续使用盲杖或导盲犬。过马路之前，请先听车流，或者问问身边的人。",
      },
      {
        heading: "您的账号",
        text: "登录需要手机号。请不要把验证码告诉别人。想退出登录，请打开设置页面，它在最下面。不再使用时，想注销账号，请在设置页面打开常见问题，它也在最下面。",
      },
      { heading: "不同意怎么办", text: "如果不同意本协议，请选择不同意，应用会退出登录。" },
    ],
  },
  {
    id: "2",
    title: "隐私政策",
    createTime: Date.UTC(2025, 5, 2),
    sections: [
      {
        heading: "这是测试服务",
        text: "您现在连接的是 Kestrova 的试用服务。您发送的内容会到运行它的那台电脑。如果它的开发者接上了语言模型，您的问题、照片和录音也会发给那个模型，卡证照片除外。",
      },
      {
        heading: "我们会收到什么",
        text: "登录时，会收到手机号。识别时，会收到照片和您的问题。语音输入时，会收到录音。对话时，会收到您的问题和最近的消息。应用还会报告自己的版本和使用事件。",
      },
      {
        heading: "我们怎么保存",
        text: "手机号和协议的签署记录只放在内存里，服务一停止，就全部消失。照片、录音和对话用来生成回答，回答之后不保存。运行日志里没有手机号，也没有您发送的内容。",
      },
      {
        heading: "手机权限",
        text: "相机用来拍照识别，麦克风用来语音输入，定位用来导航和查找周边，运动传感器用来判断方向和楼层。您可以随时在手机的系统设置里关闭这些权限。",
      },
      {
        heading: "删除您的数据",
        text: "在设置页面打开常见问题，选择最下面的注销账号，您的账号、签署记录，以及应用在手机里为您保存的内容，都会删除。卡证照片另存在手机相册里，请您自己删除。",
      },
    ],
  },
];

export const plainText = ({ sections }: Agreement) =>
  sections.map(({ heading, text }) => `${heading}\n${text}`).join("\n\n");
