// The city list of the settings: every edited share or username is one write of the city's record.
import type { AdminCity, CityWriteReply } from "../../contracts/cities";
import type { Host } from "../../contracts/host";
import { delegate, field } from "../../lib/dom/delegate";
import { asNumber, asRecord } from "../../lib/parse";

/** Somebody who gets a part of a city's net. A share of 0 takes them off the city. */
interface Shareholder {
  /** Begins the names of their fields in the city's record: `…_pct`, `…_eff`, `…_tg`. */
  key: "regional" | "regional_director";
  toggle: string;
  share: string;
  /** The fields that are enabled only while the toggle is on. */
  dependent: readonly string[];
  usualPercent: number;
  replyKey: "regional" | "regionalDirector";
  okLabel: string;
  question(city: string): string;
  shareSaved(percent: number): string;
  nameSaved(username: string, isKnown: boolean): string;
}

const REGIONAL: Shareholder = {
  key: "regional",
  toggle: ".city-regional-on",
  // For its looks, the director's field carries this class too.
  share: ".city-regional-input:not(.city-regional-director-input)",
  dependent: [],
  usualPercent: 15,
  replyKey: "regional",
  okLabel: "Убрать",
  question: (city) =>
    city
      ? `Убрать регионала у города «${city}»? Доля регионала станет 0, остаток останется в «Отправке».`
      : "Убрать регионала у города? Доля регионала станет 0, остаток останется в «Отправке».",
  shareSaved: (percent) => (percent ? `Регионал ${percent}%` : "Регионал выключен"),
  nameSaved(username, isKnown) {
    if (!username) return "Регионал снят с города";
    if (isKnown) return `Регионал города: @${username} ✓`;
    return `@${username} сохранён, но ещё не входил в CRM — пуш не дойдёт, пока не войдёт`;
  },
};

const DIRECTOR: Shareholder = {
  key: "regional_director",
  toggle: ".city-regional-director-on",
  share: ".city-regional-director-input",
  dependent: [".city-regional-director-input", ".city-regional-director-tg"],
  usualPercent: 5,
  replyKey: "regionalDirector",
  okLabel: "Выключить",
  question: (city) =>
    city
      ? `Выключить «Рег дир» у города «${city}»? Новые и открытые дни перестанут начислять долю; закрытые дни не изменятся.`
      : "Выключить «Рег дир»? Новые и открытые дни перестанут начислять долю; закрытые дни не изменятся.",
  shareSaved: (percent) => (percent ? `Рег дир ${percent}%` : "Рег дир выключен"),
  nameSaved(username, isKnown) {
    if (!username) return "Региональный директор снят с города";
    return isKnown ? `Рег дир: @${username} ✓` : `@${username} сохранён, но ещё не входил в CRM`;
  },
};

const RENT_FIELDS = ".city-rent-on, .city-rent-day, .city-rent-amount, .city-rent-address, .city-rent-deposit";

/** An empty field is 0. Text that is no number from 0 to 100 is nothing: the nearest share would be one that nobody typed. */
function percentIn({ value }: HTMLInputElement): number | undefined {
  const percent = Number(value.replace(",", ".").replace(/%\s*$/, ""));
  return percent >= 0 && percent <= 100 ? percent : undefined;
}

function oneDecimal(percent: number): number {
  return Math.round(percent * 10) / 10;
}

function fieldBeside({ dataset }: HTMLInputElement, selector: string): HTMLInputElement | null {
  return document.querySelector(`${selector}[data-id="${CSS.escape(dataset.id ?? "")}"]`);
}

function showAssigned(input: HTMLInputElement, holder: Shareholder, isAssigned: boolean): void {
  const toggle = fieldBeside(input, holder.toggle);
  if (toggle) toggle.checked = isAssigned;
  for (const selector of holder.dependent) fieldBeside(input, selector)?.toggleAttribute("disabled", !isAssigned);
}

/** After the toggles of a city were set from outside. */
export function syncShareholders(row: ParentNode): void {
  for (const { toggle, dependent } of [REGIONAL, DIRECTOR]) {
    const isAssigned = row.querySelector<HTMLInputElement>(toggle)?.checked === true;
    for (const selector of dependent) row.querySelector(selector)?.toggleAttribute("disabled", !isAssigned);
  }
}

const usernameIn = (text: string) => text.trim().replace(/^@+/, "");

interface CityList {
  find(id: string): AdminCity | undefined;
  /** Nothing when the write failed or waits on the device: the person has been told then. */
  save(id: string, change: object, field: HTMLInputElement): Promise<CityWriteReply | undefined>;
  saveRent(field: HTMLInputElement): unknown;
}

export function bindCityEvents(
  { confirm, toast, signal }: Pick<Host, "confirm" | "toast" | "signal">,
  { find, save, saveRent }: CityList,
): void {
  /** The name that the field showed when the person came to it: the list may have been read again since. */
  const seenNames = new WeakMap<HTMLInputElement, string>();

  const cityOf = ({ dataset }: HTMLInputElement) => find(dataset.id ?? "");
  const saveFrom = (input: HTMLInputElement, change: object) => save(input.dataset.id ?? "", change, input);

  function showSavedShare(input: HTMLInputElement, key: "admin" | Shareholder["key"]): void {
    const share = asNumber(cityOf(input)?.[`${key}_eff`]);
    input.value = share ? String(oneDecimal(share * 100)) : input.defaultValue;
  }

  function refuseText(input: HTMLInputElement, key: "admin" | Shareholder["key"]): void {
    showSavedShare(input, key);
    toast("Доля должна быть числом от 0 до 100%", "error");
  }

  /** 0 leaves the administrators their usual share, so it needs no question, and the field shows that share. */
  async function changeAdminShare(input: HTMLInputElement): Promise<void> {
    const percent = percentIn(input);
    if (percent === undefined) return refuseText(input, "admin");
    const reply = await saveFrom(input, { admin_pct: percent / 100 });
    if (!reply) return;
    const inForce = oneDecimal(asNumber(asRecord(reply.city).admin_eff, percent / 100) * 100);
    if (inForce === oneDecimal(percent)) return toast(`Админ ${inForce}%`);
    if (percentIn(input) === percent) input.value = String(inForce);
    toast(`Своей доли у города нет: действует общая, ${inForce}%`, "info");
  }

  /** Answers false when the person decided against taking the shareholder off. */
  async function assign(input: HTMLInputElement, holder: Shareholder, percent: number): Promise<boolean> {
    const question = holder.question(cityOf(input)?.title ?? "");
    if (!percent && !(await confirm(question, { okLabel: holder.okLabel, danger: true }))) return false;
    showAssigned(input, holder, percent > 0);
    if (await saveFrom(input, { [`${holder.key}_pct`]: percent / 100 })) toast(holder.shareSaved(oneDecimal(percent)));
    return true;
  }

  async function changeShare(input: HTMLInputElement, holder: Shareholder): Promise<void> {
    const percent = percentIn(input);
    if (percent === undefined) refuseText(input, holder.key);
    else if (!(await assign(input, holder, percent))) showSavedShare(input, holder.key);
  }

  async function switchShare(toggle: HTMLInputElement, holder: Shareholder): Promise<void> {
    const share = fieldBeside(toggle, holder.share);
    const percent = toggle.checked ? (share && percentIn(share)) || holder.usualPercent : 0;
    if (share && percent) share.value = String(percent);
    if (!(await assign(toggle, holder, percent))) showAssigned(toggle, holder, true);
  }

  async function changeUsername(input: HTMLInputElement, holder: Shareholder): Promise<void> {
    const [name, username] = [`${holder.key}_tg`, usernameIn(input.value)];
    const before = seenNames.get(input) ?? usernameIn(input.defaultValue);
    const reply = await saveFrom(input, { [name]: username, before: { [name]: before } });
    if (!reply) {
      // The field shows what the server has.
      seenNames.delete(input);
      return;
    }
    seenNames.set(input, username);
    const isKnown = Boolean(username && asRecord(reply[holder.replyKey]).resolved);
    toast(holder.nameSaved(username, isKnown), isKnown ? "success" : "info");
  }

  delegate(
    "focusin",
    "#settingsPage",
    [field(".city-regional-tg, .city-regional-director-tg", (input) => seenNames.set(input, usernameIn(input.value)))],
    signal,
  );
  delegate(
    "change",
    "#settingsPage",
    [
      field(".city-admin-input", changeAdminShare),
      field(RENT_FIELDS, saveRent),
      field(".city-regional-director-tg", (input) => changeUsername(input, DIRECTOR)),
      field(DIRECTOR.toggle, (toggle) => switchShare(toggle, DIRECTOR)),
      field(DIRECTOR.share, (input) => changeShare(input, DIRECTOR)),
      field(".city-regional-tg", (input) => changeUsername(input, REGIONAL)),
      field(REGIONAL.toggle, (toggle) => switchShare(toggle, REGIONAL)),
      field(REGIONAL.share, (input) => changeShare(input, REGIONAL)),
    ],
    signal,
  );
}
