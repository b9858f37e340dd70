// The learner's reads that this device holds.
import type {
  AcademyCertificateRead,
  AcademyLessonRead,
  AcademyModuleRead,
  AcademyOverview,
  AcademyTestRead,
} from "../../../contracts/academy";
import { asRecord } from "../../../lib/parse";

type Known = AcademyOverview & AcademyModuleRead & AcademyLessonRead & AcademyTestRead & AcademyCertificateRead;

export interface SavedMaterial {
  path: string;
  savedAt: number;
  /** Of what kind it is shows in what it has. */
  data: Partial<Known>;
  title: string;
}

const SHOWN = /^\/api\/academy\/(overview|module|lesson|test|certificate)(\?|$)/;
const TITLES: Record<string, string> = { overview: "Все модули", certificate: "Сертификат" };

function titleOf(path: string, { lesson, test, module, certificate }: Partial<Known>, otherwise = ""): string {
  const own = lesson?.title || test?.title || module?.title || certificate?.title;
  return own || TITLES[SHOWN.exec(path)?.[1] ?? ""] || otherwise || "Материал";
}

/**
 * The newest first. What was kept with a lease takes the place of the same read without one: only on a lease can a test be
 * sent later.
 */
export async function savedMaterials(city: string): Promise<SavedMaterial[]> {
  const [reads = [], leased = []] = await Promise.all([
    globalThis.TarkelOfflineReads?.savedEntries(),
    globalThis.TarkelOfflineOperations?.snapshots(),
  ]);
  const own = leased.filter(
    ({ domain, value }) => domain === "academy" && asRecord(value.offlineOperations).city === city,
  );
  const all = new Map([
    ...reads.map(({ path, data, savedAt, title }) => [path, { path, data: asRecord(data), savedAt, title }] as const),
    ...own.map(({ path, value, savedAt }) => [path, { path, data: value, savedAt, title: "" }] as const),
  ]);
  return [...all.values()]
    .filter(({ path, data }) => SHOWN.test(path) && data.ok === true)
    .map((entry) => ({
      ...entry,
      data: entry.data as Partial<Known>,
      title: titleOf(entry.path, entry.data, entry.title),
    }))
    .sort((one, other) => other.savedAt - one.savedAt);
}
