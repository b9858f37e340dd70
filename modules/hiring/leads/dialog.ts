// The dialog that adds a lead or edits one. It also opens over other screens.
import type { LeadRecord } from "../../../contracts/hiring";
import { actingProfile } from "../../../lib/acting-profile";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { safeLeadChatUrl } from "../../../lib/domain/hiring-fields";
import { formatPhone, waPhone } from "../../../lib/domain/phone";
import { exchange, withQuery } from "../../../lib/net/api";
import { AT_ONCE_MS } from "../../../lib/net/waited-writes";
import { asRecords, asText } from "../../../lib/parse";
import { answerTo } from "../../../lib/screen/answer";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { type Fields, fieldOf } from "../../../lib/screen/form-fields";
import type { Outcome } from "../../../lib/screen/outcome";
import { readPhone } from "../../../lib/screen/phone-field";
import { createAttributionBlock } from "../attribution/block";
import { otherCityTitle, prepareHiringCitySelect } from "../attribution/city-select";
import type { Hiring } from "../context";
import { createDrafts } from "../drafts";
import { parseLead } from "../reads/records";
import { nameOf } from "../recruiting/candidate";
import { CITY_CLOSED, canWriteIn, interviewCities } from "../rights";
import { reportWrite } from "../writes";
import type { AttributionCorrection, AttributionFields, LeadFields } from "../writes/fields";
import { type RefusedEdit, refusedEdit, replaceRefused } from "../writes/refused-edit";
import { isLeased } from "../writes/roads";
import "../../../lib/screen/look/editor.css";

interface LeadDialogOptions {
  /** Of a new lead; the current city unless named. */
  cityCode?: string;
  /** The lead as one's own mark that is under way leaves it. */
  renewed?: Promise<LeadRecord | undefined>;
  /**
   * Gets the focus back when the dialog closes, provided it is still in the document by then.
   */
  returnFocus?: HTMLElement | null;
}

/**
 * One opening of the dialog. It is compared by identity after an await, to see whether the dialog
 * still shows the same opening, so it has to be changed in place and not copied while it stands.
 */
interface Opening extends Pick<LeadDialogOptions, "renewed"> {
  /** As it was when the dialog opened: a list that is read again never changes what an edit stands on. */
  lead: LeadRecord | undefined;
  city: string;
  /**
   * This and `actor` are noted at opening. demandCurrent() compares them with the present ones
   * before anything is written.
   */
  shellCity: string;
  actor: unknown;
  /** Its text is back in the fields. */
  refused?: RefusedEdit;
}

/**
 * What read() takes from the form. `lead` tells the two shapes apart: a new lead carries its whole
 * attribution, an edit only a correction to it, which may be undefined.
 */
type Entry = { city: string; fields: LeadFields } & (
  | {
      lead?: undefined;
      attribution: AttributionFields;
      /** The device could not store it. */
      isUnstored?: boolean;
    }
  | { lead: LeadRecord; correction: AttributionCorrection | undefined }
);

/** A warning is not worth a longer wait. */
const TWIN_PATIENCE_MS = 3000;
/**
 * Each name is both a form field and a property of the lead. fill() and resumeRefused() rely on
 * that when they write the fields in a loop.
 */
const TYPED = ["name", "phone", "telegram", "comment", "chatUrl"] as const;
const CONTEXT_CHANGED =
  "Город, аккаунт или доступ изменились. Проверьте сохранение в исходном городе; форма не закрыта";
const NEW_WAITS = "Лид сохранён на телефоне. Отправится автоматически при связи";
/** Only without the device's queue does a new lead go straight to the server. */
const NEW_SENT = "Лид сохранён на сервере. Оффлайн-хранилище недоступно";

/**
 * An empty chat link passes; only a filled one is checked. The phone comes in already read,
 * because reading it needs the city and the stored number.
 */
function readLeadFields(fields: Fields, phone: string): LeadFields {
  const chatUrl = fields.text("chatUrl");
  if (chatUrl && !safeLeadChatUrl(chatUrl)) fields.refuse("Укажите ссылку http:// или https://", "chatUrl");
  const [name, telegram, comment] = [fields.text("name"), fields.text("telegram"), fields.text("comment")];
  return { name, phone, telegram, comment, chatUrl };
}

export function createLeadDialog(hiring: Hiring) {
  const { host, writes } = hiring;
  const { leadDialog, leadForm, leadDialogTitle, leadCity } = findElements({
    leadDialog: "dialog",
    leadForm: "form",
    leadDialogTitle: "element",
    leadCity: "select",
  });
  const attribution = createAttributionBlock(hiring, leadForm);
  // The callback names `dialog`, a const declared further down, so it must not run before
  // createLeadDialog() has got that far.
  const drafts = createDrafts(host, leadForm, "leads", {
    restored() {
      attribution.sync();
      dialog.markClean();
    },
  });
  let returnFocus: LeadDialogOptions["returnFocus"];

  // Drafts are attached only after the attribution has been prepared for the chosen city, and not
  // at all if prepare() answers false. Runs at opening and again at each change of city.
  async function prepareNew(): Promise<void> {
    if (await attribution.prepare({ kind: "new", city: leadCity.value })) await drafts.attach();
  }

  function fill({ lead, city }: Opening): void {
    paintText(leadDialogTitle, lead ? "Изменить лида" : "Новый лид");
    prepareHiringCitySelect(host, leadForm, city, Boolean(lead));
    // A property that the lead lacks, or a new lead, gives an empty string, so no text of the
    // previous opening stays behind.
    for (const name of TYPED) fieldOf(leadForm, name).value = lead?.[name] ?? "";
    attribution.end();
    void (lead ? attribution.prepare({ kind: "saved", record: lead }) : prepareNew());
    // prepareNew() has run only to its first await by now, so begin() still comes before attach().
    drafts.begin(!lead);
  }

  // Throws unless the shell's city and the acting profile are still those of the opening and the
  // entry's city may still be written in. The city chosen in the form may differ from the shell's;
  // that alone is no reason to stop.
  function demandCurrent({ shellCity, actor }: Opening, city: string): void {
    const isCurrent = shellCity === host.city.code() && actor === actingProfile()?.id && canWriteIn(host, city);
    if (!isCurrent) throw new Error(CONTEXT_CHANGED);
  }

  function read(form: Fields, opening: Opening): Entry {
    const { lead } = opening;
    const city = leadCity.value;
    demandCurrent(opening, city);
    const fields = readLeadFields(form, readPhone(form, host.state.cities, city, { stored: lead?.phone }));
    return lead
      ? { city, fields, lead, correction: attribution.correction() }
      : { city, fields, attribution: attribution.value() };
  }

  // The current city is answered from the list in memory, which is undefined until it has been
  // read. Another city costs a request, limited by TWIN_PATIENCE_MS.
  async function knownLeads(city: string): Promise<readonly LeadRecord[] | undefined> {
    if (city === host.city.code()) return hiring.leads.data?.leads;
    const answer = await exchange(host.transport, withQuery("/api/leads", { city }), {}, TWIN_PATIENCE_MS);
    return asRecords(answer.reply.leads).map((row) => parseLead(row));
  }

  // True means that saving may go on. A phone without digits, a list that is missing or could not
  // be read, and a list without a match all let it pass; only a found twin raises the question.
  // The lead being edited is left out by its id, and both phones go through waPhone() so that
  // their spelling does not matter.
  async function acceptsTwin({ city, fields, lead }: Entry): Promise<boolean> {
    const digits = waPhone(fields.phone);
    if (!digits) return true;
    const known = await knownLeads(city).catch(() => undefined);
    const twin = known?.find(({ id, phone }) => id !== lead?.id && waPhone(phone) === digits);
    if (!twin) return true;
    const named = [twin.name, formatPhone(twin.phone)].filter(Boolean).join(" · ");
    return host.confirm(`Лид с таким телефоном уже есть: ${named}. Всё равно сохранить?`);
  }

  /** The form stands until the list or the queue above it shows the lead: whoever sees it nowhere enters it again. */
  const create = (entry: Entry & { lead?: undefined }) =>
    drafts.submit(async (key) => {
      const outcome = await writes.createLead(entry.city, entry.fields, entry.attribution, key);
      // done() reads this flag to choose between the message for a stored lead and the one for a
      // lead sent straight to the server.
      entry.isUnstored = outcome.kind === "accepted";
      return answerTo(host, outcome, AT_ONCE_MS);
    });

  // A declined twin ends with undefined and the focus on the phone, before anything is written.
  // The context is checked a second time because the city or the account may have changed while
  // the question stood open.
  async function send(entry: Entry, opening: Opening): Promise<Outcome | undefined> {
    if (!(await acceptsTwin(entry))) return void fieldOf(leadForm, "phone").focus();
    demandCurrent(opening, entry.city);
    if (!entry.lead) return create(entry);
    // Only a leased card's edit names the status that one's own mark has changed.
    const base = (isLeased(entry.lead) && (await opening.renewed)) || entry.lead;
    const outcome = await writes.editLead(base, entry.fields, {
      correction: entry.correction,
      // The record has moved on during the write. Changing `opening` in place keeps its identity,
      // and `renewed` is dropped because it would bring back an older state. The attribution block
      // serves all openings, so it is rebased only while this one is shown.
      advanced(lead) {
        Object.assign(opening, { lead, renewed: undefined });
        if (dialog.subject === opening) attribution.rebase(lead);
      },
    });
    // Reached only when editLead() has given an outcome; if it throws, the refused edit is left as
    // it was.
    await replaceRefused(opening.refused, outcome);
    return outcome;
  }

  const dialog = createFormDialog<Opening, Entry>(host, leadDialog, {
    fill,
    read,
    send,
    success: false,
    // Fetches the lead as it is now and makes it the new subject, without `renewed`, which
    // belonged to the older record. A new lead gives undefined, and "gone" is passed on as it is.
    async present(_failure, opening) {
      const lead = opening.lead && (await hiring.presentLead(opening.lead));
      return lead && lead !== "gone" ? { subject: { ...opening, lead, renewed: undefined } } : lead;
    },
    isKept: drafts.areKept,
    keptAs: ({ lead }) => lead?.id,
    // Only a new lead that was accepted at once is announced to the other views from here. An edit
    // is reported in a message and nothing more.
    done(outcome, { values: entry }) {
      const { lead, city, fields } = entry;
      const about = [nameOf(fields), otherCityTitle(host, city)].filter(Boolean).join(" · ");
      const saved = !lead && entry.isUnstored ? NEW_SENT : `Лид сохранён: ${about}`;
      reportWrite(host, outcome, saved, lead ? undefined : NEW_WAITS);
      if (!lead && outcome.kind === "accepted")
        void hiring.changed({ city, action: "lead-created", resources: ["leads", "candidates"] });
    },
    closed() {
      drafts.end();
      attribution.end();
      if (returnFocus?.isConnected) returnFocus.focus({ preventScroll: true });
    },
  });
  leadCity.addEventListener("change", prepareNew, { signal: host.signal });

  // The lookup ends after the dialog has opened. Its result is dropped if another opening has
  // taken over or the person has begun to type, so that their text is not overwritten.
  async function resumeRefused(opening: Opening, lead: LeadRecord): Promise<void> {
    const refused = await refusedEdit("lead", lead);
    if (!refused || dialog.subject !== opening || dialog.isDirty()) return;
    const { name, phone, telegram, comment, chatUrl } = parseLead(refused.before);
    // `before` is the lead with the five typed fields as the refused edit knew them; `now` is the
    // opening with that edit attached, which lets send() replace it.
    dialog.resume({
      ...refused.change,
      key: refused.key,
      before: { ...opening, lead: { ...lead, name, phone, telegram, comment, chatUrl } },
      type() {
        for (const field of TYPED) fieldOf(leadForm, field).value = asText(refused.typed[field]);
      },
      now: { ...opening, refused },
    });
  }

  function openLeadDialog(lead?: LeadRecord | null, options: LeadDialogOptions = {}): boolean {
    const shellCity = host.city.code();
    // The lead's own city goes first, then the option, then the shell's. With `||` an empty code
    // falls through as well.
    const city = lead?.cityCode || options.cityCode || shellCity;
    if (!interviewCities(host).some(({ code }) => code === city)) {
      host.toast(CITY_CLOSED, "error");
      return false;
    }
    const { renewed } = options;
    const opening = { lead: lead ?? undefined, renewed, city, shellCity, actor: actingProfile()?.id };
    if (!dialog.open(opening)) return false;
    if (lead) void resumeRefused(opening, lead);
    // Set only once the dialog has opened, so an attempt that is turned down leaves the earlier
    // target alone.
    returnFocus = options.returnFocus;
    fieldOf(leadForm, "name").focus({ preventScroll: true });
    // Over another screen nobody has read the list that a known phone is looked for in.
    if (!hiring.leads.data && !hiring.route()) void hiring.leads.load(host);
    return true;
  }

  return openLeadDialog;
}

export type OpenLeadDialog = ReturnType<typeof createLeadDialog>;

declare global {
  interface Globals {
    /** False when the person may not write in that city; they have been told. */
    openLeadDialog?(lead?: LeadRecord | null, options?: LeadDialogOptions): boolean | Promise<boolean | undefined>;
  }
}
