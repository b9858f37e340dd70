// What tells the running pages that there is something newer. The service worker must never keep it.
import { readFileSync } from "node:fs";
import type { AppVersionRecord, ChangelogRecord } from "../../contracts/app-updates";
import { ANDROID_RELEASE, WEB_VERSION } from "../../lib/settings";
import type { Site } from "./site";

export function addReleaseRecords({ files, report }: Site): void {
  const changelog: ChangelogRecord = JSON.parse(readFileSync("page/changelog.json", "utf8"));
  const [newest] = changelog.web;
  if (newest?.v !== WEB_VERSION) report(`page/changelog.json does not begin with the web version ${WEB_VERSION}`);
  const version: Partial<AppVersionRecord> = { web: WEB_VERSION, notes: newest?.text, ...ANDROID_RELEASE };
  files.set("/assets/app-version.json", JSON.stringify(version));
  files.set("/assets/changelog.json", JSON.stringify(changelog));
}
