// Who leads a city and who holds its regional shares: whom its days pay. Access to it is the accounts' matter, below.

import type { AccountAccess, AccountRole } from "../../../contracts/account-access";
import type { CityRecord } from "../../../contracts/city";
import type { LeaderPayrollRow } from "../../../contracts/director";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { rowName } from "../../../lib/dom/row-name";
import { byName } from "../../../lib/domain/people";
import { globals } from "../../../lib/globals";
import { withQuery } from "../../../lib/net/api";
import { asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { alsoDue } from "../../../lib/screen/appointment";
import { createCommand, type Write } from "../../../lib/screen/command";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { saveRow } from "../../../lib/screen/mine-or-theirs";
import { report } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { cityTitle } from "./markup";

/**
 * Just the two fields that `parse` below fills in.
 */
type Leadership = Pick<LeaderPayrollRow, "city" | "leaderCandidates">;

interface Candidate {
  /** As the write names the person; empty for nobody. */
  value: string;
  /**
   * Empty for nobody; `holderHtml` and `postHtml` put "Никто не назначен" in its place.
   */
  name: string;
}

/**
 * One row of the list. `holder` equals the `value` of whoever is named, or is empty: for the
 * leader that is a `tgId` as text, for the other posts a login.
 */
interface Post {
  name: "leader" | "regional_tg" | "regional_director_tg";
  label: string;
  holder: string;
  candidates: Candidate[];
}

/**
 * The first of each pair is both the field of the city record that is read and the field that the
 * PATCH writes, so it cannot be renamed here alone.
 */
const HOLDERS = [
  ["regional_tg", "Регионал"],
  ["regional_director_tg", "Региональный директор"],
] as const;

/**
 * The same posts under the names that `alsoDue` is given.
 */
const POSTS = { leader: "admin", regional_tg: "regional", regional_director_tg: "director" } as const;

/**
 * Roles offered as new holders. Somebody with another role appears only when already named.
 */
const HOLDER_ROLES: readonly AccountRole[] = ["owner", "regional", "admin", "manager"];

function leaderPost({ leaderCandidates }: Leadership): Post {
  // Ids become text because they are compared with the value of a select.
  const candidates = leaderCandidates.map(({ tgId, fullName, username }) => ({
    value: String(tgId),
    name: fullName || `@${username}`,
  }));
  const holder = leaderCandidates.find(({ selected }) => selected);
  return { name: "leader", label: "Руководитель города", holder: holder ? String(holder.tgId) : "", candidates };
}

/** Whoever is named already stays in the list, also without an account or with another role by now. */
function holderPosts(city: CityRecord, accounts: readonly AccountAccess[]): Post[] {
  const mayHold = accounts.filter(
    ({ role, allCities, cities }) => HOLDER_ROLES.includes(role) && (allCities || cities.includes(city.code)),
  );
  // A list that does not say who holds the city must not pass for one that nobody holds.
  return HOLDERS.filter(([name]) => city[name] !== undefined).map(([name, label]) => {
    // Undefined has been filtered out above, so this turns null into the empty string for nobody.
    const holder = city[name] ?? "";
    const isHolder = (login: string) => login.toLowerCase() === holder.toLowerCase();
    // The holder keeps the spelling stored with the city: for the holder "Anna" and the login
    // "anna" the value is "Anna". Otherwise the comparisons with `holder` would miss, and the
    // person would be listed twice.
    const candidates = mayHold.map(({ login, full_name }) => ({
      value: isHolder(login) ? holder : login,
      name: full_name,
    }));
    // Searched among all given accounts, not just `mayHold`, so a holder whose role has changed
    // keeps a readable name. Without an account the login stands in for it.
    const known = accounts.find(({ login }) => isHolder(login))?.full_name;
    if (holder && !candidates.some(({ value }) => value === holder))
      candidates.unshift({ value: holder, name: known ?? `@${holder}` });
    // The empty candidate lets these posts be vacated. The leader's post has none, so a leader can
    // be replaced here but not removed.
    return { name, label, holder, candidates: [{ value: "", name: "" }, ...candidates] };
  });
}

/**
 * An empty name and a holder missing from the candidates both read as nobody named.
 */
function holderHtml({ label, holder, candidates }: Post): Html {
  const name = candidates.find(({ value }) => value === holder)?.name;
  return html`<span>${label}</span>: ${name ? typed(name) : html`<span>Никто не назначен</span>`}`;
}

/** With the city in its key, or a person chosen for one city would stand as another's. */
function postHtml(city: string, { name, label, holder, candidates }: Post): Html {
  const key = `${city} ${name}`;
  // Only the leader's post can get here, since the others have at least the empty candidate.
  if (!candidates.length)
    return html`<div class="field" data-key="${key}"><span class="field-label">${label}</span><span class="note">В команде города нет администратора. Сначала дай кому-нибудь доступ к городу.</span></div>`;
  // «Никто не назначен» has no name and stays first.
  const options = byName(candidates, ({ name: person }) => person).map(
    ({ value, name: person }) =>
      html`<option value="${value}"${person && " data-i18n-skip"}${value === holder && " selected"}>${person || "Никто не назначен"}</option>`,
  );
  // Without the disabled placeholder the browser would preselect the first candidate, who would
  // look appointed already. Its empty value also makes `name` ask for a choice.
  const isOpen = name === "leader" && !holder;
  return html`<div class="city-post" data-key="${key}"${rowName(label)}>
    <label class="field"><span class="field-label">${label}</span>
      <select class="input" data-requires-write="shown">${isOpen && html`<option value="" selected disabled>Никто не назначен</option>`}${options}</select></label>
    ${buttonHtml({ label: holder ? "Сменить" : "Назначить", marks: { "data-city-post": name, "data-requires-write": "" } })}
  </div>`;
}

/** `accounts` are those that the pane lists. */
export function createAppointments(host: Host, accounts: () => readonly AccountAccess[]) {
  const elements = findElements({
    cityAppointments: "element",
    cityAppointmentsCity: "element",
    cityAppointmentsHolders: "element",
    cityAppointmentsNotice: "element",
    cityAppointmentsBody: "element",
  });
  const appoint = createCommand(host, { failure: "Не удалось назначить", keyField: false });
  // Empty until `show` is called. No city matches then, so the block stays hidden.
  let shownCity = "";

  const read = createRead<Leadership[]>(host, {
    // The first seven characters of the business date are its month: "2024-05-17" gives "2024-05".
    url: () => withQuery("/api/dir-payroll", { month: host.city.businessDate().slice(0, 7), projection: "summary" }),
    parse: ({ byCity }) =>
      asRecords(byCity).map(({ city, leaderCandidates }) => ({
        city: asText(city),
        leaderCandidates: asRecords(leaderCandidates) as unknown as Leadership["leaderCandidates"],
      })),
    paint: render,
    notice: () => elements.cityAppointmentsNotice,
    failure: "Не удалось загрузить назначения",
    skeletonLines: 2,
  });

  // Built anew on each call from the city list, the loaded leaders and the accounts, so that
  // `render` and `name` work on the same present state. Before the first load it is empty, even
  // for the posts that come from the city record.
  function posts(): Post[] {
    const city = host.state.cities.find(({ code }) => code === shownCity);
    const leadership = read.data?.find((row) => row.city === shownCity);
    if (!city || !read.data) return [];
    // A city that has not worked yet earns nobody a leader's salary.
    return [...(leadership ? [leaderPost(leadership)] : []), ...holderPosts(city, accounts())];
  }

  function render(): void {
    elements.cityAppointments.hidden = !host.state.cities.some(({ code }) => code === shownCity);
    paint(elements.cityAppointmentsCity, html`${cityTitle(host.state.cities, shownCity)}`);
    // Both places draw from `posts()`, so the summary line and the rows below it agree on who is
    // named.
    patch(elements.cityAppointmentsHolders, dotted(posts().map(holderHtml)));
    patch(elements.cityAppointmentsBody, html`${posts().map((post) => postHtml(shownCity, post))}`);
  }

  // Runs for a click on a row's button: reads the choice, asks, saves, then loads afresh. City,
  // post and value are taken before the first `await`, so switching to another city meanwhile does
  // not redirect the save.
  async function name(postName: string, button: HTMLElement): Promise<void> {
    const city = host.state.cities.find(({ code }) => code === shownCity);
    const post = posts().find((each) => each.name === postName);
    const value = button.closest(".city-post")?.querySelector("select")?.value ?? "";
    // Falls back to the raw value for somebody this list does not know, such as a person a
    // colleague has just named.
    const nameOf = (holder: unknown) => post?.candidates.find((each) => each.value === holder)?.name ?? asText(holder);
    const person = nameOf(value);
    if (!city || !post) return;
    // An unchanged choice sends nothing. If both are empty, nobody has been picked yet, which
    // needs a different message.
    if (value === post.holder) return host.toast(value ? "Этот человек уже назначен" : "Выбери человека из списка");
    const title = city.title || city.code;
    const isLeader = post.name === "leader";
    // The list shows the person's own choice, also when a colleague has named somebody meanwhile.
    const present = post.holder ? `Сейчас: ${nameOf(post.holder)}.` : "";
    const named = { city: city.code, post: POSTS[post.name], person, currency: city.currency_code, control: button };
    // Vacating a post makes nothing due. The empty string then drops out at `filter(Boolean)`
    // below, as does an empty `present`.
    const due = value && (await alsoDue(host, named));
    const question = isLeader
      ? [
          `Назначить руководителем города: ${person}?`,
          present,
          due,
          "Роли в чатах и региональные назначения не изменятся.",
        ]
      : [
          `${title} · ${post.label}: ${person || "никто"}.`,
          present,
          due,
          "Закрытые дни останутся за тем, кто был назначен тогда.",
        ];
    if (!(await host.confirm(question.filter(Boolean).join(" ")))) return;
    // The leader goes to an address of its own as `tgId`; a regional post is written into the city
    // record under its own name.
    const field = isLeader ? "tgId" : post.name;
    const write: Write = isLeader
      ? { path: "/api/director/city-leader", body: { city: city.code } }
      : { path: `/api/cities/${encodeURIComponent(String(city.id))}`, method: "PATCH" };
    // `seen` is the holder on show when the person chose, so a change made since then can be told
    // apart and put to them. The callback joins the body it receives with the fixed part of the
    // write.
    const outcome = await saveRow(
      host,
      { mine: { [field]: value }, seen: { [field]: post.holder }, whose: `${title} · ${post.label}` },
      (holders) => nameOf(holders[field]),
      (body) =>
        appoint.send({
          ...write,
          body: { ...write.body, ...body },
          about: `${city.code} ${post.name}`,
          control: button,
        }),
    );
    if (outcome) report(host, outcome, "Назначение сохранено");
    // Leaders come from the read and regional holders from the city list, so both are fetched
    // again, also when nothing was saved. The `render` after them sees the two together.
    await Promise.all([read.reload(), globals.refreshCities()]);
    render();
  }

  // Ties clicks on `data-city-post` to `name`, which receives the attribute's value as the post's
  // name.
  bindActions(host, elements.cityAppointments, { click: { "city-post": name } });

  return {
    /** The list's city, or the current one while the list shows all. */
    show(city: string): void {
      // Has to be set before `render`, which takes the city from it. Nothing is fetched here; that
      // is left to `load`.
      shownCity = city;
      render();
    },
    unfold: () => elements.cityAppointments.toggleAttribute("open", true),
    load: ({ quiet = false } = {}) => (quiet ? read.refresh() : read.load()),
  };
}
