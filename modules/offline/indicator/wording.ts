export interface Standing {
  isOnline: boolean;
  isPaused: boolean;
  /** The acting person's entries, the failed ones included, and what closed screens have still to send. */
  count: number;
  failed: number;
  /** Of the failed ones, those that a press sends again. The others have to be read. */
  repeatable: number;
  storageFailure: string | null;
  activity?: "syncing" | "synced";
}

export interface ChipFace {
  look: "is-offline" | "is-syncing" | "is-failed" | "is-synced";
  label: string;
}

const KEPT_FOR_OWNER = "Записи сохранены · войди в тот же аккаунт для отправки";

/** Nothing when there is nothing to say. The cloud is looked for only where it matters: that reads the layout. */
export function chipFace(standing: Standing, isCloudInView: () => boolean): ChipFace | undefined {
  const { isOnline, isPaused, count, failed, repeatable, storageFailure, activity } = standing;
  const press = repeatable ? ["нажми для повтора", "повторить"] : ["нажми, чтобы открыть", "открыть"];
  if (storageFailure) return { look: "is-failed", label: storageFailure };
  if (isPaused && count) return { look: "is-failed", label: KEPT_FOR_OWNER };
  if (activity === "syncing") return { look: "is-syncing", label: `Синхронизация · ${count} в очереди` };
  if (failed && failed === count) return { look: "is-failed", label: `Не отправлено: ${failed} · ${press[0]}` };
  if (failed) return { look: "is-failed", label: `Ошибок: ${failed} из ${count} · ${press[1]}` };
  if (!isOnline && count) return { look: "is-offline", label: `Офлайн · ${count} в очереди` };
  if (!isOnline) return isCloudInView() ? undefined : { look: "is-offline", label: "Офлайн" };
  if (count) return { look: "is-syncing", label: `В очереди: ${count}` };
  return activity === "synced" ? { look: "is-synced", label: "Синхронизировано" } : undefined;
}

export function connectionDetails({ isOnline, isPaused, count, failed, storageFailure }: Standing): string {
  const trouble = isPaused && count ? KEPT_FOR_OWNER : failed && `Ошибок отправки: ${failed}`;
  return [isOnline ? "Онлайн" : "Офлайн", storageFailure, trouble, count && `В очереди: ${count}`]
    .filter(Boolean)
    .join(" · ");
}
