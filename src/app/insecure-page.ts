/** Over plain http a browser gives out neither files nor encryption nor camera nor microphone: say so instead of failing. */
export function showInsecurePage() {
  const title = document.createElement("h1");
  title.textContent = "请用安全连接打开";
  const text = document.createElement("p");
  text.textContent =
    "这个地址没有加密，浏览器不允许使用相机、麦克风和存储，应用无法启动。请改用 https 开头的地址，或在手机上通过 localhost 打开。";
  const page = document.createElement("main");
  page.style.padding = "24px";
  page.append(title, text);
  document.getElementById("root")!.replaceChildren(page);
  title.tabIndex = -1;
  title.focus();
}
