// In both tables the order matters: Android also names Linux, an iPhone Mac OS X, Edge Chrome, and Chrome Safari.
const SYSTEMS = [
  [/windows/i, "Windows"],
  [/iphone|ipad|ios/i, "iOS"],
  [/android/i, "Android"],
  [/mac os x|macintosh/i, "macOS"],
  [/linux/i, "Linux"],
] as const;

const BROWSERS = [
  [/edg\//i, "Edge"],
  [/opr\/|opera/i, "Opera"],
  [/chrome\//i, "Chrome"],
  [/firefox\//i, "Firefox"],
  [/safari\//i, "Safari"],
] as const;

export function deviceLabel(userAgent?: string): string {
  if (!userAgent) return "Неизвестное устройство";
  const named = [BROWSERS, SYSTEMS].map((table) => table.find(([sign]) => sign.test(userAgent))?.[1]);
  return named.filter(Boolean).join(" · ") || userAgent.slice(0, 40);
}
