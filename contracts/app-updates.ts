/** `/assets/app-version.json`: the newest published builds. Every field may be missing. */
export interface AppVersionRecord {
  /** The interface. */
  web: number;
  /** The Android app. */
  apk: number;
  apkVersionName: string;
  apkUrl: string;
  /** 64 hexadecimal digits. */
  apkSha256: string;
  /** False withdraws the app's update in one tap, for instance while a broken one is out. */
  apkUpdateEnabled: boolean;
  notes: string;
}

export interface ChangelogEntry {
  v: string | number;
  date: string;
  time?: string;
  text: string;
}

/** `/assets/changelog.json`, newest first. */
export interface ChangelogRecord {
  web: ChangelogEntry[];
  apk: ChangelogEntry[];
}

export interface EdgeHealthReply {
  ok: true;
  edge: string;
}

export interface CrmHealthReply {
  ok: true;
  data: { service: string; db: "up" | "down" };
}

export interface WidgetTokenReply {
  ok: true;
  /** The Android app takes it over; it works once, within five minutes. */
  link: string;
}

/** What the Android app gets for a link's token. */
export interface WidgetRedeemReply {
  ok: true;
  account: { id: number; fullName: string; role: string };
}
