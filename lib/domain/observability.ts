// The system's own alerts, written for machines, as instructions that a manager can follow.
import type { DeliveryIncidentRef, ReadableNotification } from "../../contracts/notifications";
import { KNOWN_CITIES } from "../settings";

/**
 * May give undefined for an unknown code; the alert then shows the code itself.
 */
type CityTitle = (code: string) => string | undefined;

interface Advice {
  /** With the city's name unless the failure concerns no city. */
  title: string;
  happened: string;
  steps: string[];
  /**
   * Wins over the entry's own route. Without it that route stays, or "system" if the entry has
   * none.
   */
  route?: string;
}

const ALERT_TITLE = /^(критично|предупреждение|внимание):/i;

function knownTitle(code: string): string | undefined {
  return KNOWN_CITIES.find((city) => city.code === code)?.title;
}

/** The rest of the first line that begins with the label; empty without one. */
function observabilityField(body: string, label: string): string {
  // Lowering the case of these labels keeps their length, so the same length cuts the original
  // line: "ТИП: Backup:x" gives "Backup:x" with its case intact. The label must open the line,
  // without a blank before it.
  const start = `${label}:`.toLowerCase();
  const line = body.split("\n").find((each) => each.toLowerCase().startsWith(start));
  return line?.slice(start.length).trim() ?? "";
}

/**
 * An entry counts by its kind alone, or by its text when the body has a line opening with «Тип:»
 * and the title opens with one of the alert words. Either sign of the text by itself is not
 * enough.
 */
export function isObservabilityNotification({ kind, title, body }: ReadableNotification): boolean {
  return kind === "system_observability" || (/^тип:/im.test(body) && ALERT_TITLE.test(title.trim()));
}

/**
 * Minutes are told only while there is no full day: 90061 seconds is «1 дн. 1 ч.», 3660 is «1 ч. 1
 * мин.». Anything under a minute, negative or not a number falls to «только что».
 */
export function observabilityAge(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds) || 0);
  const [days, hours, minutes] = [
    Math.floor(whole / 86_400),
    Math.floor((whole % 86_400) / 3600),
    Math.floor((whole % 3600) / 60),
  ];
  const parts = [days && `${days} дн.`, hours && `${hours} ч.`, !days && minutes && `${minutes} мин.`];
  return parts.filter(Boolean).join(" ") || "только что";
}

function observabilityErrorLabel(raw: string): string {
  if (raw === "backup_near_deadline") return "резервная копия давно не обновлялась";
  return raw.replaceAll("_", " ") || "причина пока не определена";
}

/**
 * The prefix of the type chooses the advice, and the last return takes whatever no prefix fits.
 * The prefixes are in lower case, so the caller lowers the type first.
 */
function adviceFor(type: string, city: string): Advice {
  if (type.startsWith("check_delivery:")) {
    const source = type.includes("kerno_tg") ? "Telegram" : type.includes("kerno_vk") ? "VK" : "бота";
    return {
      title: `🚨 Чек из ${source} застрял · ${city}`,
      happened: "Источник сообщает о незавершённой доставке. Карточка покажет актуальный статус и результат проверки.",
      steps: [
        "Открой карточку события: сотрудник, сумма, источник и последняя попытка.",
        "Повтор доступен после проверки актуального состояния; принятый чек повторно не ставится в очередь.",
      ],
      route: "today",
    };
  }
  if (type.startsWith("outbound:")) {
    return {
      title: `🚨 Сообщение не отправилось · ${city}`,
      happened: "Сообщение осталось в очереди и будет доступно для безопасного повтора.",
      steps: [
        "1. Открой уведомление и проверь очередь отправки.",
        "2. Убедись, что Telegram/VK снова доступен.",
        "3. Повтори отправку один раз; при повторной ошибке передай её разработчику.",
      ],
    };
  }
  if (type.startsWith("backup:")) {
    return {
      title: "🚨 Резервная копия не завершилась",
      happened: "Новая резервная копия не подтверждена; предыдущие проверенные копии сохранены.",
      steps: [
        "1. Открой уведомление и проверь состояние резервных копий.",
        "2. Не удаляй предыдущие копии.",
        "3. Запусти одну повторную проверку или передай ошибку разработчику.",
      ],
    };
  }
  return {
    title: `🚨 CRM требует внимания · ${city}`,
    happened: "CRM обнаружила сбой и сохранила его для проверки.",
    steps: [
      "1. Открой уведомление — CRM покажет диагностику.",
      "2. Проверь указанную причину и повтори действие один раз.",
      "3. Если ошибка повторилась — не нажимай много раз, передай её разработчику.",
    ],
  };
}

/** An alert about a delivery that was written for people already: only its incident is worked out. */
function withIncident<Entry extends ReadableNotification>(entry: Entry): Entry {
  // "check-delivery:42" gives "42". Any other id leaves `id` undefined and the entry goes back
  // untouched.
  const [, id] = /^check-delivery:(\d+)/.exec(entry.entityId) ?? [];
  if (!id) return entry;
  // Without a city of its own, the entry gets the text before the first " · " of its body.
  const city = entry.city || (entry.body.split(" · ")[0] ?? "").trim().toLowerCase();
  // `\b` knows only Latin word characters, so the borders are spelled out with `\p{L}`: VK must
  // stand as a word of its own, in capitals. Every other title counts as Telegram.
  const source = /(^|[^\p{L}\d_])VK(?![\p{L}\d_])/u.test(entry.title) ? "vk" : "telegram";
  return { ...entry, deliveryIncident: { id, city, businessDate: "", source } };
}

/**
 * An event that is not purely digits gives an empty id, not a partial one. A type naming neither
 * "vk" nor "tg" is itself kept as the source.
 */
function incidentOf(type: string, city: string, body: string): DeliveryIncidentRef {
  const event = observabilityField(body, "Событие");
  return {
    id: /^\d+$/.test(event) ? event : "",
    city,
    businessDate: observabilityField(body, "Рабочая дата"),
    source: type.includes("vk") ? "vk" : type.includes("tg") ? "telegram" : type,
  };
}

/** A readable copy; the entry itself when there is nothing to make readable. */
export function humanizeObservabilityNotification<Entry extends ReadableNotification>(
  entry: Entry,
  cityTitle: CityTitle = knownTitle,
): Entry {
  if (!isObservabilityNotification(entry)) return withIncident(entry);
  const { body } = entry;
  const type = observabilityField(body, "Тип").toLowerCase();
  // A copy made below keeps the alert kind but has no «Тип:» line, so passing it through again
  // returns it here unchanged.
  if (!type) return entry;
  const city = (entry.city || observabilityField(body, "Город")).trim().toLowerCase();
  const attempts = Number(observabilityField(body, "Попыток")) || 0;
  // The first run of digits is taken as seconds: "7200 s" is told as «2 ч.». A missing field
  // counts as 0.
  const age = observabilityAge(Number(/\d+/.exec(observabilityField(body, "Возраст"))?.[0] ?? 0));
  const cause = observabilityErrorLabel(observabilityField(body, "Ошибка"));
  const { title, happened, steps, route } = adviceFor(type, cityTitle(city) || city || "не указан");
  const lines = [
    `Что произошло: ${happened}`,
    // An age in units ends in a full stop already.
    attempts ? `Состояние: ${age} · попыток ${attempts}.` : `Состояние: ${age.replace(/\.$/, "")}.`,
    `Причина: ${cause}.`,
    "",
    "Что сделать:",
    ...steps,
  ];
  // The spread comes first so that the fields after it replace the entry's own. The incident is
  // added only for a check's delivery; for other types, spreading false adds nothing.
  return {
    ...entry,
    kind: "system_observability",
    title,
    body: lines.join("\n"),
    city,
    linkRoute: route ?? (entry.linkRoute || "system"),
    ...(type.startsWith("check_delivery:") && { deliveryIncident: incidentOf(type, city, body) }),
  };
}
