// What a widget or a shortcut of the Android app wants from the page that it opens. It stands in the address, and counts once.
import { asRecord, asText, parseJson } from "./parse";
import { readSession, removeSession, writeSession } from "./storage";

export interface LaunchLink {
  /** A quick action, such as "expense". */
  open: string;
  /** Ids of what is to be shown. */
  task: string;
  city: string;
  interview: string;
}

const KEYS = { open: "wopen", task: "wtask", city: "wcity", interview: "wiv" } as const;
export const LAUNCH_KEYS: readonly string[] = Object.values(KEYS);
/** For a link that came before its person had signed in. */
const WAITING_KEY = "tk:widget:pending-link";

function linkFrom(read: (name: keyof LaunchLink) => string): LaunchLink {
  return { open: read("open"), task: read("task"), city: read("city"), interview: read("interview") };
}

function takeFromAddress(): LaunchLink | undefined {
  const address = new URL(location.href);
  const { searchParams } = address;
  if (!LAUNCH_KEYS.some((key) => searchParams.has(key))) return undefined;
  const link = linkFrom((name) => searchParams.get(KEYS[name]) ?? "");
  for (const key of LAUNCH_KEYS) searchParams.delete(key);
  history.replaceState(history.state, "", address);
  return link;
}

/** On the sign-in page: the link waits in this tab for whoever signs in. */
export function keepLaunchLink(): void {
  const link = takeFromAddress();
  if (link) writeSession(WAITING_KEY, JSON.stringify(link));
}

export function takeLaunchLink(): LaunchLink | undefined {
  const waiting = readSession(WAITING_KEY);
  removeSession(WAITING_KEY);
  const fromAddress = takeFromAddress();
  if (fromAddress || !waiting) return fromAddress;
  const kept = asRecord(parseJson(waiting));
  return linkFrom((name) => asText(kept[name]));
}
