// What is published now, against which a running page and an installed app compare themselves.
import type { Host } from "../../contracts/host";
import { exchange } from "../../lib/net/api";
import { asText, isCount } from "../../lib/parse";
import { apkDirectHref, normalizedSha256 } from "./android-package";

export interface Published {
  /** 0 where the record does not say. */
  web: number;
  apk: number;
  apkName: string;
  /** Empty without a package. */
  apkHref: string;
  /** Empty for a digest of any other form. */
  apkSha256: string;
  isApkUpdateOn: boolean;
  notes: string;
}

const LIMIT_MS = 8000;

/** Past every cache. Nothing when it could not be read: then nobody knows whether there is something newer. */
export async function readPublished({ transport }: Pick<Host, "transport">): Promise<Published | undefined> {
  const path = `/assets/app-version.json?t=${Date.now()}`;
  const answer = await exchange(transport, path, { cache: "no-store" }, LIMIT_MS).catch(() => undefined);
  if (!answer?.response.ok || answer.reply.receiptUnknown) return undefined;
  const { web, apk, apkVersionName, apkUrl, apkSha256, apkUpdateEnabled, notes } = answer.reply;
  return {
    web: isCount(web) ? web : 0,
    apk: isCount(apk) ? apk : 0,
    apkName: asText(apkVersionName) || (isCount(apk) ? String(apk) : ""),
    apkHref: apkDirectHref(asText(apkUrl)),
    apkSha256: normalizedSha256(apkSha256),
    isApkUpdateOn: apkUpdateEnabled !== false,
    notes: asText(notes),
  };
}
