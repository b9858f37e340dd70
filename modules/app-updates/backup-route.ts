// Whether this device, in its present network, reaches the CRM over the backup route: first the gateway, then the CRM behind it.
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { copyText } from "../../lib/dom/clipboard";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { DAY_MS } from "../../lib/durations";
import { withinLimit } from "../../lib/net/request";
import { asRecord } from "../../lib/parse";
import { buttonHtml } from "../../lib/screen/look/controls";
import { panelHtml } from "../../lib/screen/look/panels";
import { type Tone, toneClass } from "../../lib/screen/look/tone";
import { HOSTS } from "../../lib/settings";
import { readStoredJson, writeStoredJson } from "../../lib/storage";

/**
 * What the card paints for one state of the route.
 */
interface Look {
  tone: Tone;
  icon: string;
  title: string;
  detail: string;
}

/**
 * "checking" and "idle" are states of the card alone; the other keys are the stored statuses.
 * Because satisfies keeps the exact keys, a status added to STATUSES without a look here fails to
 * compile where cardHtml picks one.
 */
const LOOKS = {
  checking: {
    tone: "info",
    icon: "loader-circle",
    title: "Проверяем два маршрута…",
    detail: "Сначала доступ телефона к Яндексу, затем соединение БС с рабочей CRM.",
  },
  ready: {
    tone: "good",
    icon: "shield-check",
    title: "БС полностью готова",
    detail: "Этот телефон и текущая сеть открывают резервный маршрут",
  },
  "crm-unavailable": {
    tone: "warn",
    icon: "triangle-alert",
    title: "Яндекс доступен, но CRM через БС не отвечает",
    detail:
      "Сеть пропускает Яндекс. Повтори проверку через минуту — если статус сохранится, сообщи главному администратору.",
  },
  "edge-blocked": {
    tone: "bad",
    icon: "wifi-off",
    title: "БС блокируется на этом устройстве или в этой сети",
    detail:
      "Отключи VPN и Private DNS, выключи Wi-Fi и повтори через мобильный интернет. Если не откроется — оператор не пропускает домен Яндекса.",
  },
  idle: {
    tone: "muted",
    icon: "route",
    title: "Проверка ещё не запускалась",
    detail: "Проверка относится только к этому телефону и текущей сети. Для теста БС выключи Wi-Fi и VPN.",
  },
} satisfies Record<string, Look>;

/**
 * Serves both as the source of the type and as the list against which a stored status is tested.
 */
const STATUSES = ["ready", "edge-blocked", "crm-unavailable"] as const;

/**
 * checkedAt is in epoch milliseconds. latencyMs spans the whole check, so for "ready" it covers
 * both probes one after the other.
 */
interface RouteCheck {
  status: (typeof STATUSES)[number];
  checkedAt: number;
  latencyMs: number;
}

const STORAGE_KEY = "tk:bs-device-check:v1";
const FRESH_MS = DAY_MS;
/**
 * Applies to each probe on its own, so a slow check can take about 14 seconds.
 */
const PROBE_LIMIT_MS = 7000;

/**
 * Settled once, when the module loads; a route set on globalThis later does not change it.
 */
const origin = globalThis.TarkelEdgeRoute?.fallbackOrigin ?? `https://${HOSTS.gatewayHost}`;
const signInPage = `${origin}/login`;

/**
 * Trusts nothing in storage: an unknown status or a time that is not a number counts as no check,
 * and the pane then runs a new one.
 */
function readLastCheck(): RouteCheck | undefined {
  const stored = asRecord(readStoredJson(STORAGE_KEY));
  const status = STATUSES.find((known) => known === stored.status);
  const [checkedAt, latencyMs] = [Number(stored.checkedAt), Number(stored.latencyMs)];
  // The type is tested on the stored value, not the converted one, since Number(null) is 0 and
  // would pass for a check made in 1970. A missing latency becomes NaN, which cardHtml leaves out
  // because NaN > 0 is false.
  return status && typeof stored.checkedAt === "number" ? { status, checkedAt, latencyMs } : undefined;
}

/** Without cookies: the route is tried, not the sign-in. */
function probe(path: string): Promise<Record<string, unknown>> {
  return withinLimit(PROBE_LIMIT_MS, undefined, async (signal) => {
    const init = { cache: "no-store", credentials: "omit", mode: "cors", signal } as const;
    // The time in the query gives each probe an address of its own, in addition to no-store.
    const response = await fetch(`${origin}${path}?device-check=${Date.now()}`, init);
    // fetch does not reject on an error status, so it is turned into a throw here; tryRoute then
    // treats it like a lost connection or a reply that is not JSON.
    if (!response.ok) throw new Error(`${path} answered ${response.status}`);
    return asRecord(await response.json());
  });
}

/**
 * The order of the probes tells the two failures apart. If the gateway fails, the CRM is not asked
 * and the answer is "edge-blocked". If the gateway answers and the CRM reports db "down", it is
 * "crm-unavailable".
 */
async function tryRoute(): Promise<RouteCheck["status"]> {
  try {
    const gateway = await probe("/edge-health");
    // A successful status is not enough, since something else on the network may answer in the
    // gateway's place; the reply must name the gateway.
    if (gateway.ok !== true || gateway.edge !== "yandex-api-gateway") return "edge-blocked";
  } catch {
    return "edge-blocked";
  }
  try {
    const reply = await probe("/api/v1/health");
    // The details may lie under data or at the top of the reply, while ok is read from the top in
    // either case.
    const { service, db } = asRecord(reply.data ?? reply);
    return reply.ok === true && service === "tarkel-operations" && db === "up" ? "ready" : "crm-unavailable";
  } catch {
    return "crm-unavailable";
  }
}

function whenChecked(checkedAt: number): string {
  const parts = { day: "2-digit", month: "2-digit", hour: "2-digit", minute: "2-digit" } as const;
  return new Date(checkedAt).toLocaleString("ru-RU", parts);
}

/**
 * Keeps the last check and the running one in its closure, and calls repaint whenever either
 * changes what cardHtml would show. The owner has to paint cardHtml() in that callback.
 */
export function createBackupRoute(host: Host, repaint: () => void) {
  let last = readLastCheck();
  let running: Promise<void> | undefined;

  async function run(isAutomatic: boolean): Promise<void> {
    const startedAt = performance.now();
    const status = await tryRoute();
    // At least 1, because cardHtml hides a latency of 0: a check of 0.3 ms would round to 0 and
    // lose its figure.
    const latencyMs = Math.max(1, Math.round(performance.now() - startedAt));
    last = { status, checkedAt: Date.now(), latencyMs };
    // Failures are stored as well, so a blocked route also stands for a day before it is tried
    // again unasked.
    writeStoredJson(STORAGE_KEY, last);
    // Nobody asked for an automatic check, so its result shows on the card alone.
    if (isAutomatic) return;
    if (status === "ready") host.toast("БС доступна на этом устройстве", "success");
    else host.toast("Проверка БС завершена — смотри подсказку", "error");
  }

  /** A second press joins the check that runs. */
  function check({ isAutomatic = false } = {}): Promise<void> {
    // running is cleared before the repaint; the other way round the card would stay on "checking"
    // with its button disabled.
    running ??= run(isAutomatic).finally(() => {
      running = undefined;
      repaint();
    });
    // Comes after running is set, so that this paint already shows the check under way.
    repaint();
    return running;
  }

  function cardHtml(): Html {
    // A running check hides the previous result; without either, the card is idle.
    const look: Look = LOOKS[running ? "checking" : (last?.status ?? "idle")];
    const done = running ? undefined : last;
    const latency = done?.status === "ready" && done.latencyMs > 0 && html` · <span>${done.latencyMs} мс</span>`;
    return panelHtml({
      title: "Маршрут БС",
      icon: "route",
      note: "Резерв на случай ограничений",
      marks: { id: "aboutBsRouteCard" },
      body: html`<div class="about-route" role="status">
          ${icon(look.icon, toneClass(look.tone))}
          <div><strong>${look.title}</strong><p>${look.detail}${latency}</p>
          ${done && html`<p class="note">Проверено ${whenChecked(done.checkedAt)}</p>`}</div>
        </div>
        <div class="toolbar">
          ${buttonHtml({ label: done ? "Проверить снова" : "Проверить БС", marks: { "data-bs-route-check": true, disabled: Boolean(running) } })}
          <a class="btn" href="${signInPage}" target="_blank" rel="noopener noreferrer">Открыть БС</a>
          ${buttonHtml({ label: "Скопировать ссылку БС", icon: "copy", kind: "quiet", marks: { "data-bs-route-copy": true } })}
        </div>`,
    });
  }

  return {
    cardHtml,
    check,
    // Strictly older than a day: a check made exactly 24 hours ago still stands. The promise is
    // not awaited, as the result reaches the screen through repaint.
    checkIfOld(): void {
      if (!last || Date.now() - last.checkedAt > FRESH_MS) void check({ isAutomatic: true });
    },
    // Copies the sign-in page's address, the same one the card's link opens.
    async copyLink(): Promise<void> {
      if (await copyText(signInPage)) host.toast("Ссылка БС скопирована", "success");
      else host.toast("Не удалось скопировать ссылку", "error");
    },
  };
}
