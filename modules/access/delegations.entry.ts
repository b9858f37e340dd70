// In «Команда и доступы»: the cities that somebody has until a date.

import type { AccessDelegation, AccessDelegationsReply } from "../../contracts/account-access";
import type { GrantsRead } from "../../contracts/globals/settings";
import type { Html } from "../../contracts/html";
import { defineEntry } from "../../lib/define-entry";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { paint, paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { dayAndMonth } from "../../lib/domain/calendar";
import { cityDot } from "../../lib/domain/city";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { byName } from "../../lib/domain/people";
import { globals } from "../../lib/globals";
import { asRecords, withTextIds } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { createFormDialog } from "../../lib/screen/form-dialog";
import { fieldOf } from "../../lib/screen/form-fields";
import { buttonHtml } from "../../lib/screen/look/controls";
import { personHtml } from "../../lib/screen/look/person";
import { report } from "../../lib/screen/outcome";
import { createRead } from "../../lib/screen/read";
import "./rows.css";

declare global {
  interface Globals {
    /** The settings' page must be there. True once fresh data is on screen. */
    loadAccessDelegations(context?: GrantsRead): Promise<boolean | undefined>;
  }
}

type Delegations = Omit<AccessDelegationsReply, "ok">;

const PATH = "/api/access-delegations";

function rowHtml({ id, fullName, city, cityTitle, expiresOn, givenBy, canRevoke }: AccessDelegation): Html {
  // A loan without a giver is put down to the city's team. With a date of 2026-07-18 and a giver,
  // the note has two parts: «до 18 июля включительно», then who gave it. Without a date only the
  // second part remains.
  const giver = givenBy ? html`<span>дал доступ</span> ${typed(givenBy)}` : "через команду города";
  const note = dotted([...(expiresOn ? [html`до ${dayAndMonth(expiresOn)} включительно`] : []), giver]);
  // The id goes into the button's mark and comes back as the argument of the revoke action. Only
  // an explicit false in canRevoke removes the button; a row that lacks the field keeps it.
  return html`<li class="kept-row" data-record data-key="${id}">
    ${personHtml({ name: fullName, note })}
    <span class="chip" data-i18n-skip>${cityDot(city)}${cityTitle}</span>
    ${canRevoke !== false && buttonHtml({ label: "Забрать", isSmall: true, marks: { "data-delegation-revoke": id, "data-requires-write": "" } })}
  </li>`;
}

export default defineEntry({
  offersQuietly: ["loadAccessDelegations"],
  mount(host) {
    const elements = findElements({
      accessDelegations: "element",
      accessDelegationsCount: "element",
      accessDelegationOpen: "button",
      accessDelegationsNotice: "element",
      accessDelegationsList: "element",
      accessDelegationDialog: "dialog",
      accessDelegationForm: "form",
    });
    const { accessDelegationForm: form } = elements;
    const { state } = host;
    // A function rather than a value, so each read goes by the profile of that moment and not by
    // the one present at mount.
    const isAllowed = () => !isHiringOnly(state.profile) && state.profile?.role !== "employee";
    // One reply feeds everything here: the rows, both selects of the dialog and the end date that
    // a save expects to find.
    const read = createRead<Delegations>(host, {
      url: () => (isAllowed() ? PATH : undefined),
      // Ids are made text because the revoke handler looks its item up with ===, and an id that
      // has been through the markup is text.
      parse({ items, cities, people }) {
        return {
          items: withTextIds(asRecords(items)),
          cities: asRecords(cities),
          people: withTextIds(asRecords(people)),
        } as unknown as Delegations;
      },
      paint: render,
      notice: () => elements.accessDelegationsNotice,
      skeletonLines: 2,
      failure: "Не удалось загрузить города на время",
    });
    // Unlike the revoke below, this command keeps its key after a lost answer, so pressing again
    // passes for a repeat of the same loan and does not make a second one.
    const give = createCommand(host, { failure: "Не удалось дать город" });
    // With a key kept from a lost answer, taking the city back once more after it was given again would pass for a repeat.
    const revoke = createCommand(host, { failure: "Не удалось забрать город", keyField: false });

    // Also handles undefined, when there is no data: the section is hidden and the list is left
    // blank. With 3 loans and no people, the section and its count show but the button does not;
    // with no loans and 2 people, the button shows above the sentence for an empty list.
    function render(data: Delegations | undefined): void {
      const mayGive = Boolean(data?.people.length);
      // Who gives none is only told of what there is.
      elements.accessDelegations.hidden = !data?.items.length && !mayGive;
      elements.accessDelegationOpen.hidden = !mayGive;
      paintText(elements.accessDelegationsCount, data?.items.length ? String(data.items.length) : "");
      patch(
        elements.accessDelegationsList,
        html`${
          data &&
          (data.items.length
            ? html`<ul class="list kept-rows">${data.items.map(rowHtml)}</ul>`
            : html`<p class="kept-row kept-rows note">Сейчас ни у кого нет города на время.</p>`)
        }`,
      );
    }

    /** Both lists: the person who gave or lost the city stands in the accounts too. */
    async function reloadAll(): Promise<void> {
      // Neither read needs the other's result, so they run side by side, and callers go on once
      // both have ended.
      await Promise.all([read.reload(), globals.loadUserGrants({ quiet: true })]);
    }

    /** Only the cities that the chosen person lacks. */
    function offerCities({ cities, people }: Delegations): void {
      // A value that matches nobody, as before a person is chosen, leaves this list empty, and
      // then all cities are offered. Somebody who holds severogorsk is offered the rest.
      const held = people.find(({ targetRef }) => targetRef === fieldOf(form, "targetRef").value)?.cities ?? [];
      const free = cities.filter(({ code }) => !held.includes(code));
      const options = free.map(({ code, title }) => html`<option value="${code}" data-i18n-skip>${title}</option>`);
      // The first option tells the two cases apart: a prompt to choose while at least one city is
      // free, otherwise a sentence saying that there is nothing left to give.
      paint(
        fieldOf(form, "city"),
        html`<option value="">${options.length ? "Выбери город" : "Все твои города уже открыты"}</option>${options}`,
      );
    }

    // The reply passed to open becomes the dialog's subject: fill draws the selects from it, and
    // send gets it back as its second argument. A save is therefore judged against the data that
    // the user was looking at.
    const dialog = createFormDialog(host, elements.accessDelegationDialog, {
      fill(data: Delegations) {
        const people = byName(data.people, ({ fullName }) => fullName).map(
          ({ targetRef, fullName }) => html`<option value="${targetRef}" data-i18n-skip>${fullName}</option>`,
        );
        paint(fieldOf(form, "targetRef"), html`<option value="">Выбери человека</option>${people}`);
        // Must follow the painting of people, because it reads the chosen person from that select.
        offerCities(data);
        // The limit is inclusive, so today can still be the last day. Setting it here and not at
        // mount lets it follow the calendar on a page that stays open overnight.
        fieldOf(form, "expiresOn").setAttribute("min", host.city.today());
      },
      read: (fields) => ({
        targetRef: fields.text("targetRef", "Выбери человека"),
        city: fields.text("city", "Выбери город"),
        expiresOn: fields.text("expiresOn", "Укажи последний день"),
      }),
      send(body, { items }) {
        // Only a loan that somebody gave counts; access through the city's team has no giver and
        // is passed over. If the subject holds a given loan until 2026-07-20, that date goes along
        // as expectedEnd, and the server can tell whether the loan has changed since.
        const given = items.find(
          ({ targetRef, city, givenBy }) => givenBy && targetRef === body.targetRef && city === body.city,
        );
        return give.send({ path: PATH, body: { ...body, expectedEnd: given?.expiresOn ?? "" } });
      },
      // The refusal has said until when a colleague has given it: the next save stands on that.
      async failed({ kind }) {
        // The reload has to succeed first, or the dialog would adopt the same outdated data. Once
        // adopted, the colleague's loan is found among the items by send, and its date becomes the
        // expected end.
        if (kind === "conflict" && (await read.reload()) && read.data) dialog.adopt(read.data);
      },
      success: "Город открыт на время",
      done: reloadAll,
    });
    form.addEventListener("change", ({ target }) => {
      // Other fields do not affect which cities are free, and without a subject there is no data
      // to draw them from.
      if (dialog.subject && target === fieldOf(form, "targetRef")) offerCities(dialog.subject);
    });

    // Bound to the section, which stays in place while the rows inside it are repainted.
    bindActions(host, elements.accessDelegations, {
      click: {
        "delegation-new": () => read.data && dialog.open(read.data),
        async "delegation-revoke"(id, control) {
          // The question names the city and the person, so the item is needed before asking. A row
          // that is no longer in the data ends here, as does a refusal, and nothing is sent.
          const item = read.data?.items.find((one) => one.id === id);
          if (
            !item ||
            !(await host.confirm(`Забрать город ${item.cityTitle}? ${item.fullName} сразу потеряет к нему доступ.`))
          )
            return;
          const outcome = await revoke.send({ path: `${PATH}/${encodeURIComponent(id)}/revoke`, control });
          // Done whatever the outcome: after a lost answer the city may already be taken back, and
          // only a fresh list shows that. The report comes last, when the rows already agree with
          // it.
          await reloadAll();
          report(host, outcome, "Доступ закрыт");
        },
      },
    });

    return {
      // Called without arguments it does a full reload. Only the quiet way passes canContinue on,
      // so that condition has no effect on a loud call.
      loadAccessDelegations: ({ quiet = false, canContinue } = {}) =>
        quiet ? read.refresh({ canContinue }) : read.reload(),
    };
  },
});
