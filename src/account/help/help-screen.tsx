import { useRef } from "react";
import { translateKey, type TextKey } from "../../core/language/translations.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { accountDeletionInfoRoute } from "../leaving/account-action-route.ts";
import { SettingsRow } from "../settings/settings-row.tsx";
import type { ServedMenu } from "../web/served-menu.ts";
import { ServedMenuView } from "../web/served-menu-view.tsx";
import { helpArticleRoute } from "./help-article-route.ts";

/** By the question's place in the list. */
const answers: readonly TextKey[] = ["A00093", "A00095", "A00097", "A00099", "A00252", "A00253"];

/** The maker's web host knows the questions, the app the answers. */
export function HelpScreen({ questions }: { questions: ServedMenu }) {
  const { pages } = useUi();
  const heading = useRef<HTMLHeadingElement>(null);
  const open = (title: string, answer: TextKey | undefined) =>
    void pages.open(helpArticleRoute, { title, content: answer === undefined ? "" : translateKey(answer) });
  return (
    <ScreenFrame title={translateKey("A00091")} titleRef={heading} isTitleFirst>
      <ServedMenuView menu={questions} title={heading}>
        {(items) => (
          <>
            {items.map(({ title }, index) => (
              <SettingsRow key={index} label={title} onPress={() => open(title, answers[index])} />
            ))}
            <SettingsRow
              label={translateKey("A00100")}
              beginsGroup
              onPress={() => void pages.open(accountDeletionInfoRoute)}
            />
          </>
        )}
      </ServedMenuView>
    </ScreenFrame>
  );
}
