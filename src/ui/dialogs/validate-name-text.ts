const allowedText =
  /^[ \u3000\d\uFF10-\uFF19A-Za-z\uFF21-\uFF3A\uFF41-\uFF5A\u4E00-\u9FFF\u3400-\u4DBF\uF900-\uFAFF\u00B7\u30FB\u2022.\-\u2014\u2015()\uFF08\uFF09\u2605*]*$/;

/** The rule for names of places, buildings and conversations: the text of the error, or nothing. */
export function validateNameText(text: string, label: string, maximumLength: number): string | undefined {
  const name = text.trim();
  if (name === "") return `${label}不能为空`;
  if (name.length > maximumLength) return `${label}最多 ${maximumLength} 个字符，请修改后重试`;
  if (!allowedText.test(name))
    return `${label}只支持中英文、数字、空格、括号、点号、连字符、星号等常用字符，请修改后重试`;
  return undefined;
}
