import type { PageProps } from "../../ui/pages/page-context.ts";
import type { TextListServices } from "./text-list-bloc.ts";
import { documentTextList } from "./text-list-kind.ts";
import type { TextListArgs } from "./text-list-route.ts";
import { TextListView } from "./text-list-view.tsx";

/** A document that has been read, line by line, with or without what only the eye needs. */
export function DocumentTextListScreen(props: PageProps<TextListArgs> & { services: TextListServices }) {
  return <TextListView {...props} kind={documentTextList} />;
}
