import type { PageProps } from "../../ui/pages/page-context.ts";
import type { TextListServices } from "./text-list-bloc.ts";
import { plainTextList } from "./text-list-kind.ts";
import type { TextListArgs } from "./text-list-route.ts";
import { TextListView } from "./text-list-view.tsx";

/** The texts of a message, one an entry. */
export function TextListScreen(props: PageProps<TextListArgs> & { services: TextListServices }) {
  return <TextListView {...props} kind={plainTextList} />;
}
