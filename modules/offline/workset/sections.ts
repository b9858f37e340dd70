/*
 * Turns each planned step into a section with a state and a message for display. The proof of the
 * stored copy is combined with the progress of the current run, which the caller supplies as two
 * questions. Requirements between sections are applied last, once all states are known.
 */
import type { WorksetSection, WorksetStep } from "../../../contracts/workset";
import { errorMessage } from "../../../lib/parse";
import type { WorksetContext } from "./context";
import { plan } from "./plan";
import { saved } from "./proof";

interface Progress {
  isLoading(step: WorksetStep): boolean;
  failureOf(step: WorksetStep): string | undefined;
}

async function sectionOf(step: WorksetStep, context: WorksetContext, progress: Progress): Promise<WorksetSection> {
  if (step.kind === "unsupported") return { ...step, state: "partial", message: step.reason ?? "" };
  let storeFailure = "";
  // A store that cannot be read fails its own section; a rejection here would lose the whole list.
  const proof = await saved(step, context).catch((error) => {
    storeFailure = errorMessage(error, "Не удалось проверить сохранение");
    return null;
  });
  const failure = progress.failureOf(step) || storeFailure;
  const kept = proof ? proof.partial || "Сохранено на этом устройстве" : "Не подготовлено или срок хранения истёк";
  const section = { ...step, ...proof, message: failure || kept };
  // The order ranks the states: loading hides a failure, and a failure outranks a copy that is
  // still kept, though its dates remain in the section.
  if (progress.isLoading(step)) return { ...section, state: "preparing" };
  if (failure) return { ...section, state: "failed" };
  if (!proof) return { ...section, state: "missing" };
  return { ...section, state: proof.partial ? "partial" : "ready" };
}

export async function sectionsOf(context: WorksetContext, progress: Progress): Promise<WorksetSection[]> {
  const sections = await Promise.all(plan(context).map((step) => sectionOf(step, context, progress)));
  // Looks at the states before any downgrade, so the result does not depend on the order of the
  // sections.
  const isUnready = (id: string) => sections.some((section) => section.id === id && section.state !== "ready");
  return sections.map((section) =>
    section.state === "ready" && section.requires?.some(isUnready)
      ? { ...section, state: "partial", message: "План сохранён; сначала подготовьте команду и точки города" }
      : section,
  );
}
