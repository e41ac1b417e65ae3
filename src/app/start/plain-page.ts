/** Says why there is no app. It needs nothing that may have failed to load. */
export function showPlainPage(heading: string, explanation: string) {
  const title = document.createElement("h1");
  title.textContent = heading;
  const text = document.createElement("p");
  text.textContent = explanation;
  const page = document.createElement("main");
  page.style.padding = "24px";
  page.append(title, text);
  document.getElementById("root")!.replaceChildren(page);
  title.tabIndex = -1;
  title.focus();
}
