// What tells the running pages that there is something newer. The service worker must never keep it.
import type { AppVersionRecord } from "../../contracts/app-updates";
import { ANDROID_RELEASE, WEB_VERSION } from "../../lib/settings";
import { RELEASES } from "../../modules/app-updates/releases";
import type { Site } from "./site";

export function addReleaseRecords({ files, report }: Site): void {
  const [newest] = RELEASES.web;
  if (newest?.v !== WEB_VERSION)
    report(`modules/app-updates/releases.ts does not begin with the web version ${WEB_VERSION}`);
  const version: Partial<AppVersionRecord> = { web: WEB_VERSION, notes: newest?.text, ...ANDROID_RELEASE };
  files.set("/assets/app-version.json", JSON.stringify(version));
  files.set("/assets/changelog.json", JSON.stringify(RELEASES));
}
