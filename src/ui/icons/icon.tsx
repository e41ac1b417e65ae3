import { iconDrawings, type IconName } from "./icon-drawings";

export type { IconName } from "./icon-drawings";

/** A symbol in the colour of the text around it. It has no name of its own: the control around it is labelled. */
export function Icon({ name, size = 24 }: { name: IconName; size?: number }) {
  const { lines, shapes } = iconDrawings[name];
  return (
    <svg
      aria-hidden="true"
      focusable="false"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="currentColor"
      stroke="currentColor"
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      {shapes && <path d={shapes} fillRule="evenodd" strokeWidth={0.8} />}
      {lines && <path d={lines} fill="none" strokeWidth={2.3} />}
    </svg>
  );
}
