import { ANDROID_APP_ID, ANDROID_APP_SCHEME } from "../../lib/settings";

const LONGEST_LINK = 4096;

/** Only such a link may be followed, whatever the server's answer says. */
export function isWidgetLink(link: string): boolean {
  if (link.length > LONGEST_LINK || /[\r\n\0]/.test(link)) return false;
  if (link.startsWith("revarevuz://widget/token/")) return true;
  const parts = [`;scheme=${ANDROID_APP_SCHEME};`, `;package=${ANDROID_APP_ID};`];
  return (
    link.startsWith("intent://widget/token/") && link.endsWith(";end") && parts.every((part) => link.includes(part))
  );
}
