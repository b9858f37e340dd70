// The editor of a team: people found in the CRM, with a role in each chat.

import type { CityTeamItem } from "../../../contracts/cities";
import type { Host } from "../../../contracts/host";
import { sleep } from "../../../lib/async";
import { patch } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { isFailed } from "../../../lib/screen/outcome";
import {
  confirmedVk,
  inTeamOrder,
  isFrozen,
  memberOf,
  problemOf,
  type TeamKind,
  type TeamMember,
  teamPayload,
} from "./member";
import { findPeople } from "./people";
import { type TeamView, teamEditorHtml } from "./view";

/**
 * The pause comes before the request, and a further keystroke within it cancels the search, so
 * fast typing asks the server once.
 */
const SEARCH_WAIT_MS = 240;
const MOST_FOUND = 12;

export interface TeamEditor {
  /** It waits for `set`, and holds nobody but these. */
  begin(kept?: readonly TeamMember[]): void;
  set(members: readonly TeamMember[]): void;
  /** `set` will not come: says why, and offers to try again. */
  fail(message: string): void;
  members(): readonly TeamMember[];
  payload(): CityTeamItem[];
  /** What keeps the team from being saved; empty when nothing does. */
  problem(): string;
  focus(): void;
}

/**
 * Holds the team in this closure and redraws the root from it. Members are never altered in place:
 * each edit puts a new array, and a new object for the changed person, in their stead. Additions,
 * removals and changes report through `changed`; begin, set and fail do not, as they come from the
 * owner.
 */
export function createTeamEditor(
  host: Host,
  root: HTMLElement,
  { kind, changed, retry }: { kind: TeamKind; changed?(): void; retry?(): unknown },
): TeamEditor {
  const resolveVk = createCommand(host, { failure: "VK не подтвердил профиль", keyField: false });
  let members: readonly TeamMember[] = [];
  let isLoading = false;
  let failure = "";
  // Undefined is a closed list; otherwise it is a search under way, the people found, or the
  // reason it failed.
  let found: TeamView["found"];
  // Belongs to the latest search. It exists from the start, so that fold can abort without asking
  // whether anyone has searched.
  let searching = new AbortController();

  const searchField = () => root.querySelector<HTMLInputElement>("[data-team-search]");
  const isMember = (tgId: string) => members.some((member) => member.tgId === tgId);

  function render(): void {
    // Members are left out before the cut: with 15 found and 3 of them in the team, 12 are still
    // offered. Filtering at each drawing also brings a removed person back to an open list.
    const shown =
      typeof found === "object" && "people" in found
        ? { people: found.people.filter(({ tgId }) => !isMember(tgId)).slice(0, MOST_FOUND) }
        : found;
    patch(root, teamEditorHtml({ kind, members, isLoading, failure, found: shown }));
  }

  // Aborts first, or a late answer would open the list again. The text stays in the field, and
  // focusing it repeats the search.
  function fold(): void {
    searching.abort();
    found = undefined;
    render();
  }

  function emptySearch(): void {
    const field = searchField();
    if (field) field.value = "";
    fold();
  }

  /** An answer counts only while its text is still the one in the field. */
  async function search(text: string): Promise<void> {
    const query = text.trim();
    // Done even for a text too short to search, so that the answer to the longer one before it
    // can't appear.
    searching.abort();
    searching = new AbortController();
    const { signal } = searching;
    // A single letter shows an empty list without a request, a single digit is searched as a
    // number, and an empty text closes the list.
    if (query.length < 2 && !/^\d+$/.test(query)) {
      found = query ? { people: [] } : undefined;
      return render();
    }
    found = "searching";
    render();
    await sleep(SEARCH_WAIT_MS);
    // The sleep knows nothing of the signal, so the check is made by hand here and again after the
    // request.
    if (signal.aborted) return;
    try {
      const people = await findPeople(host, query, signal);
      if (signal.aborted) return;
      found = { people };
    } catch (error) {
      // An aborted request rejects as well, and that must not be shown as a failure over the newer
      // search.
      if (signal.aborted) return;
      found = { failure: errorMessage(error, "Поиск недоступен") };
    }
    render();
  }

  function add(tgId: string): void {
    // The person is taken from the current results, so a press on a name that has since left them
    // adds nobody.
    const person = typeof found === "object" && "people" in found && found.people.find((each) => each.tgId === tgId);
    if (!person || isMember(tgId)) return;
    members = inTeamOrder([...members, memberOf(person, kind === "template")]);
    emptySearch();
    changed?.();
  }

  // Goes from a control to its member by the row's id. Frozen members come back as undefined,
  // which blocks editing, removal and the VK check in one place.
  const memberAt = (control: Element) => {
    const tgId = control.closest<HTMLElement>("[data-team-tg-id]")?.dataset.teamTgId;
    const member = members.find((each) => each.tgId === tgId);
    return member && !isFrozen(member, kind) ? member : undefined;
  };

  // Matches by id, not by object, because the caller's copy may be older than the one in the list.
  function change(member: TeamMember, facts: Partial<TeamMember>): void {
    members = members.map((each) => (each.tgId === member.tgId ? { ...each, ...facts } : each));
    render();
    changed?.();
  }

  function edit(field: string, control: HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement): void {
    const member = memberAt(control);
    // The VK field reports on input and again on change; the second report brings the same text
    // and stops here.
    if (!member || member[field as keyof TeamMember] === control.value) return;
    // Emptying the field must drop the confirmed profile too. isVkEdited takes an empty text as
    // unedited, so a kept vkId would still be sent.
    const isUnbound = field === "vkValue" && !control.value.trim();
    change(member, { [field]: control.value, ...(isUnbound && { vkId: "", vkUsername: "" }) });
  }

  async function checkVk(control: Element): Promise<void> {
    const member = memberAt(control);
    if (!member || member.isCheckingVk) return;
    const value = member.vkValue.trim();
    if (!value) return host.toast("Вставьте ссылку или username VK", "warn");
    // The mark blocks a second check of the same person and is looked at again when the answer
    // comes.
    change(member, { isCheckingVk: true });
    const outcome = await resolveVk.send({
      path: "/api/city-provision/resolve-vk",
      body: { value },
      about: member.tgId,
    });
    // During the wait the person may have been removed, or the team replaced by a fresh one
    // without the mark; the answer is then dropped.
    const present = members.find(({ tgId }) => tgId === member.tgId);
    if (!present?.isCheckingVk) return;
    // Typed on meanwhile: the answer is about another profile.
    if (outcome.kind !== "accepted" || present.vkValue.trim() !== value) {
      change(present, { isCheckingVk: false });
      if (isFailed(outcome)) host.toast(outcome.message, "error");
      return;
    }
    const reply = outcome.reply as { vkId?: string; vkUsername?: string; avatar?: string };
    const vk = { vkId: String(reply.vkId ?? ""), vkUsername: (reply.vkUsername ?? "").replace(/^@+/, "") };
    const vkValue = confirmedVk(vk);
    const avatar = present.avatar || (reply.avatar ?? "");
    // The text becomes exactly what confirmedVk gives, so isVkEdited turns false and problem no
    // longer asks for a confirmation.
    change(present, { ...vk, vkValue, avatar, vkConflict: false, isCheckingVk: false });
    // Confirmed by Enter, the field still has the focus and would keep the link.
    const field = root.querySelector<HTMLInputElement>(`[data-team-tg-id="${member.tgId}"] [data-team-field=vkValue]`);
    if (field) showDrawnValue(field);
    host.toast(`VK-профиль подтверждён: ${vk.vkUsername ? vkValue : vk.vkId}`, "success");
  }

  bindActions(host, root, {
    click: {
      "team-add": add,
      "team-retry": () => retry?.(),
      "team-resolve": (_value, button) => checkVk(button),
      "team-remove"(_value, button) {
        const member = memberAt(button);
        if (!member) return;
        members = members.filter((each) => each !== member);
        render();
        changed?.();
      },
    },
    input: {
      "team-search": (_value, field) => search(field.value),
      "team-field": (name, field) => name === "vkValue" && edit(name, field),
    },
    change: { "team-field": edit },
  });

  const { signal } = host;
  root.addEventListener(
    "keydown",
    (event) => {
      const { target, key } = event;
      if (!(target instanceof HTMLInputElement)) return;
      // Enter in a text field would otherwise submit the surrounding form.
      if (key === "Enter") event.preventDefault();
      if (target.matches("[data-team-field=vkValue]") && key === "Enter") void checkVk(target);
      if (target !== searchField()) return;
      // Enter takes the first person offered; with none, nothing is pressed.
      if (key === "Enter") root.querySelector<HTMLElement>("[data-team-add]")?.click();
      // Only with nothing to empty does Escape close the dialog.
      if (key === "Escape" && target.value) {
        event.preventDefault();
        emptySearch();
      }
    },
    { signal },
  );
  root.addEventListener(
    "focusin",
    ({ target }) => {
      const field = searchField();
      // Reopens the list for a text left behind by fold. With results already there, nothing is
      // asked again.
      if (target === field && field?.value && !found) void search(field.value);
    },
    { signal },
  );
  // Not as soon as the focus leaves: the press may be on a name in the list.
  document.addEventListener(
    "click",
    (event) =>
      found &&
      !event.composedPath().some((each) => each instanceof Element && each.matches(".member-search")) &&
      fold(),
    { signal },
  );

  return {
    // The state is set before emptySearch, which draws it. This also clears an earlier failure,
    // which set leaves alone, so a retry has to start here.
    begin(kept = []) {
      members = kept;
      isLoading = true;
      failure = "";
      emptySearch();
    },
    // Doubles and people without an id are dropped on the way in, so members() may be shorter than
    // what was given.
    set(next) {
      members = inTeamOrder(next);
      isLoading = false;
      render();
    },
    fail(message) {
      failure = message;
      render();
    },
    members: () => members,
    payload: () => teamPayload(members, kind),
    problem: () => problemOf(members),
    focus: () => searchField()?.focus(),
  };
}
