/** A message as servers for language models take it. */
export type ModelMessage = { readonly role: "system" | "user" | "assistant"; readonly content: unknown };

const listener =
  "您的回答会读给一位看不见的人听：用中文口语，先说最要紧的，一般不超过三句话。不用列表、表格、表情符号和 Markdown。不知道就直说。";

const system = (content: string): ModelMessage => ({ role: "system", content: `${content}${listener}` });

export const aboutAnything = system("您是手机应用 Kestrova 里的助手。");

const photographer =
  "您替手机应用 Kestrova 的使用者看照片，照片是他们刚刚用手机拍的。说出前面有什么，在左边、右边还是前面，是远是近；看得清的文字原样读出。照片说不准现在能不能过马路，这样的问题请他们听现场的声音。";

export const aboutPictures = system(photographer);

/** For somebody who walks on while the pictures come. */
export const exploring = (told: string) =>
  system(
    `${photographer}使用者边走边听，只用一句话。${
      told ? `刚才已经说过：“${told.slice(0, 500)}”。只说新出现的；没有新的，就只回答“没有”。` : ""
    }`,
  );

/** Some servers refuse a question that is only a blank. */
export const aboutPicture = (url: string, question: string): ModelMessage => ({
  role: "user",
  content: [
    { type: "text", text: question.trim() || "描述这张照片。" },
    { type: "image_url", image_url: { url } },
  ],
});
