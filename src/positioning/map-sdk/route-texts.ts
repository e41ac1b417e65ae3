/** "850米", "1.2公里". */
export const formatRouteDistance = (metres: number) =>
  metres > 999 ? `${(metres / 1000).toFixed(1)}公里` : `${metres}米`;

/** Whole minutes, rounded up: "1分钟", "2小时5分钟". */
export function formatDurationText(seconds: number) {
  if (seconds < 60) return "1分钟";
  const minutes = Math.trunc((seconds + 59) / 60);
  if (minutes < 60) return `${minutes}分钟`;
  const hours = Math.trunc((seconds + 59) / 3600);
  const rest = minutes - 60 * hours;
  return rest < 1 ? `${hours}小时` : `${hours}小时${rest}分钟`;
}
