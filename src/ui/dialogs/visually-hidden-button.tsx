/** For screen readers only: a dialog's dark surroundings close it for those who see them. */
export function VisuallyHiddenButton({ label, onPress }: { label: string; onPress: () => void }) {
  return <button type="button" className="visually-hidden" tabIndex={-1} aria-label={label} onClick={onPress} />;
}
