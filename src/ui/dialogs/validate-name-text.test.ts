import { expect, test } from "vitest";
import { validateNameText } from "./validate-name-text.ts";

test.each([
  ["  ", "名称不能为空"],
  ["一二三四五六七八九十", undefined],
  ["一二三四五六七八九十一", "名称最多 10 个字符，请修改后重试"],
  ["电梯A(2)", undefined],
  ["3号楼★·（东）", undefined],
  ["电梯#2", "名称只支持中英文、数字、空格、括号、点号、连字符、星号等常用字符，请修改后重试"],
  ["家😀", "名称只支持中英文、数字、空格、括号、点号、连字符、星号等常用字符，请修改后重试"],
])("%j", (text, fault) => expect(validateNameText(text, "名称", 10)).toBe(fault));
