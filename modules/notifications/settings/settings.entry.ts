// The settings' tab «Уведомления»: what a person is told of and how. The owner also sets the roles' presets and the texts.
import type { Html } from "../../../contracts/html";
import type {
  NotificationExtras,
  NotificationPrefItem,
  NotificationPrefsReply,
  NotificationRolePreset,
  NotificationRolesReply,
} from "../../../contracts/notifications";
import type { Reply } from "../../../contracts/reply";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { isHiringOnly } from "../../../lib/domain/hiring-only";
import { globals } from "../../../lib/globals";
import { asRecords, asText, isRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import type { Field } from "../../../lib/screen/form-fields";
import { pillsHtml } from "../../../lib/screen/look/controls";
import { createRead, type Read } from "../../../lib/screen/read";
import { OWNERS } from "../../../lib/settings";
import { iconOf } from "../icons";
import { type Choice, createChoices } from "./choices";
import { extrasHtml, parseExtras, typedPercent, withExtra } from "./extras";
import { createTemplates, parseTemplates } from "./templates";
import "./settings.css";

declare global {
  interface Globals {
    /** The person's own switches. The settings' page must be there. */
    loadNotifPrefs(): Promise<boolean>;
    /** The roles' presets and the texts, for whoever may edit them. */
    initNotifRoleDefaults(): Promise<unknown>;
  }
}

type Channel = "inApp" | "push";

/**
 * What the tab's main read holds. Switches and extras lie together, so choices of both kinds are
 * applied to one object.
 */
interface Prefs {
  items: NotificationPrefItem[];
  extras: NotificationExtras;
  roleLabel: string;
}

/**
 * Shares the variable `view` with the names of roles, so it must differ from all of them.
 */
const OWN = "mine";
const PREFS_PATH = "/api/notifications/prefs";
const ROLES_PATH = "/api/notifications/role-defaults";

/**
 * A reply without a list throws instead of passing for an empty one. The fields of the items are
 * cast, not checked.
 */
function parseItems(value: unknown): NotificationPrefItem[] {
  if (!Array.isArray(value)) throw new Error();
  return asRecords(value) as unknown as NotificationPrefItem[];
}

function parseRoles(reply: Reply): NotificationRolePreset[] {
  const { roles } = reply as Partial<NotificationRolesReply>;
  return parseItems(roles) as unknown as NotificationRolePreset[];
}

/**
 * Copies what it changes. Waiting choices are applied again whenever the data is asked for, so a
 * change made in place would spoil what the server has kept and could not spring back.
 */
function withChannel(items: readonly NotificationPrefItem[], kind: string, channel: Channel, isOn: boolean) {
  return items.map((item) => (item.kind === kind ? { ...item, [channel]: isOn } : item));
}

const channelsOf = ({ kind, inApp, push }: NotificationPrefItem) => ({ kind, inApp, push });

export default defineEntry({
  offers: ["loadNotifPrefs"],
  offersQuietly: ["initNotifRoleDefaults"],
  // Three reads and two lines of choices share one paint, which draws everything from their
  // present state. A handler therefore changes a choice, `view` or `openKind` and lets paint do
  // the rest. The reads load when the offered functions are called, not on mounting.
  mount(host) {
    const elements = findElements({
      notifPushOptInWrap: "element",
      notifRoleTag: "element",
      notifViewSeg: "element",
      notifPrefsNotice: "element",
      notifPrefsGrid: "element",
      notifExtras: "element",
    });
    /** "mine", or the role whose preset is shown. */
    let view = OWN;
    // The kind whose texts are open for editing, one at a time; empty when none is.
    let openKind = "";

    // Anybody else is refused, and so are some of these.
    function editsForAll(): boolean {
      // Asked anew at each use, so it follows the profile in the host's state.
      const { profile } = host.state;
      return profile?.can_manage_users === true && profile.role !== "employee" && !isHiringOnly(profile);
    }

    const prefs: Read<Prefs> = createRead<Prefs>(host, {
      url: () => PREFS_PATH,
      parse(reply) {
        const { items, extras, roleLabel } = reply as Partial<NotificationPrefsReply>;
        // A reply without extras leaves those already held, or the defaults at the first load.
        // `prefs` is named inside its own parse, which works because parse runs after createRead
        // has returned.
        const kept = prefs.data?.extras ?? parseExtras();
        return {
          items: parseItems(items),
          extras: isRecord(extras) ? parseExtras(extras) : kept,
          roleLabel: asText(roleLabel),
        };
      },
      paint,
      notice: () => elements.notifPrefsNotice,
      skeletonLines: 8,
      failure: "Не удалось загрузить настройки",
    });
    // Has no address for somebody who may not edit for all.
    const roles = createRead(host, {
      url: () => (editsForAll() ? ROLES_PATH : undefined),
      parse: parseRoles,
      paint,
      failure: "",
    });
    const texts = createRead(host, {
      url: () => (editsForAll() ? "/api/notifications/templates" : undefined),
      parse: parseTemplates,
      paint,
      failure: "",
    });

    const save = { failure: "Не удалось сохранить", keyField: false } as const;
    // One line for the person's own switches and extras, another for the presets. Within a line a
    // save waits for the one before it; the two lines don't wait for each other.
    const own = createChoices(host, { read: prefs, command: createCommand(host, save), paint });
    const presets = createChoices(host, { read: roles, command: createCommand(host, save), paint });
    // Its editors are drawn inside the rows of this same grid, so its listeners and those below
    // share one element.
    const templates = createTemplates(host, elements.notifPrefsGrid, texts, paint);

    function switchHtml(kind: string, channel: Channel, isOn: boolean): Html {
      const title = channel === "inApp" ? "В приложении" : "Push-уведомление";
      const marks = {
        title,
        "aria-label": title,
        checked: isOn,
        "data-notif-channel": channel,
        "data-notif-kind": kind,
      };
      return html`<label class="notif-switch"><input class="switch" type="checkbox" role="switch"${marksHtml(marks)}></label>`;
    }

    function rowHtml({ kind, label, inApp, push }: NotificationPrefItem): Html {
      // Texts are edited in the person's own view alone, and just for kinds that have a template.
      // Under a role's preset the name is plain.
      const isEditable = view === OWN && templates.isEditable(kind);
      const isOpen = isEditable && openKind === kind;
      const name = html`${icon(iconOf({ kind, entityId: kind === "registration" ? "reg:" : "" }))}<span>${label}</span>`;
      const marks = { "data-notif-texts": kind, "aria-expanded": String(isOpen), title: "Изменить текст уведомления" };
      return html`<li class="notif-row" data-key="${kind}">
        <div class="notif-channels" role="group" aria-label="${label}">
          ${
            isEditable
              ? html`<button class="notif-kind" type="button"${marksHtml(marks)}>${name}${icon(isOpen ? "chevron-up" : "pencil")}</button>`
              : html`<div class="notif-kind">${name}</div>`
          }${switchHtml(kind, "inApp", inApp)}${switchHtml(kind, "push", push)}
        </div>
        ${isOpen && templates.editorHtml(kind)}
      </li>`;
    }

    function paintViews(): void {
      // Without the right to edit for all there are no presets to show, even if some were loaded
      // earlier.
      const shown = editsForAll() ? presets.data : undefined;
      // Also covers a role that has gone from the list and presets not loaded yet: both lead back
      // to the person's own view.
      if (!shown?.some(({ role }) => role === view)) view = OWN;
      elements.notifViewSeg.hidden = !shown;
      const choices = (shown ?? []).map(({ role, label }) => {
        // A preset without a label goes by its role's name.
        return { value: role, label: (label || role).replace(` (ты и ${OWNERS.partner})`, "") };
      });
      patch(
        elements.notifViewSeg,
        html`${pillsHtml({ label: "Чьи настройки показать", mark: "data-notif-view", chosen: view, choices: [{ value: OWN, label: "Мои" }, ...choices] })}
          ${view !== OWN && html`<p class="note">Пресет роли: действует по умолчанию, пока человек не настроил сам — личные настройки всегда главнее.</p>`}`,
      );
    }

    function paint(): void {
      const { data } = own;
      // Comes before the items are picked, since it may set `view` back to the person's own.
      paintViews();
      // Both sources include the choices still on their way, so a switch shows its new position
      // before the server replies.
      const items = view === OWN ? data?.items : presets.data?.find(({ role }) => role === view)?.items;
      patch(
        elements.notifPrefsGrid,
        html`${
          items &&
          html`<div class="notif-channels notif-columns"><span>${(own.isSaving || presets.isSaving) && html`<span class="notif-saving">Сохраняю…</span>`}</span><span>В приложении</span><span>Push</span></div>
          <ul class="list">${items.map(rowHtml)}</ul>`
        }`,
      );
      // Has to follow the patch of the grid: the markup draws the text fields empty, and their
      // words are put in here.
      templates.fillFields();
      elements.notifExtras.hidden = !data;
      patch(elements.notifExtras, html`${data && extrasHtml(data.extras)}`);
      elements.notifRoleTag.hidden = !data?.roleLabel;
      patch(elements.notifRoleTag, html`Дефолты — по твоей роли: ${data?.roleLabel}`);
    }

    // Switching off push for "task" sends that one item with both its channels and changed:
    // ["task.push"], which tells the server which of the two was meant.
    function chooseOwn(kind: string, channel: Channel, isOn: boolean): Promise<void> {
      return own.choose({
        path: PREFS_PATH,
        apply: (data) => ({ ...data, items: withChannel(data.items, kind, channel, isOn) }),
        body: ({ items }) => ({
          prefs: items.filter((item) => item.kind === kind).map(channelsOf),
          changed: [`${kind}.${channel}`],
        }),
        // A reply without items leaves the choice as it was applied here.
        accept: ({ items }, data) => ({ ...data, items: items ? parseItems(items) : data.items }),
      });
    }

    // The role is fixed at the moment of the press, so a save that waits its turn still goes to
    // that role after another view is opened. Unlike one's own switch, it sends the role's whole
    // list, with the pressed channel named in `changed`.
    function choosePreset(role: string, kind: string, channel: Channel, isOn: boolean): Promise<void> {
      const isShown = (preset: NotificationRolePreset) => preset.role === role;
      return presets.choose({
        path: ROLES_PATH,
        apply: (data) =>
          data.map((preset) =>
            isShown(preset) ? { ...preset, items: withChannel(preset.items, kind, channel, isOn) } : preset,
          ),
        // Built from the data as it stands when the turn comes, so an earlier preset choice that
        // was accepted is included.
        body: (data) => ({
          role,
          prefs: data.find(isShown)?.items.map(channelsOf),
          changed: [`${kind}.${channel}`],
        }),
        accept: (reply, data) => (reply.roles ? parseRoles(reply) : data),
      });
    }

    // Sends the whole extras, and `changed` names the one path that was touched. It joins the same
    // line as the person's switches.
    function chooseExtra(path: string, value: unknown): Promise<void> {
      const choice: Choice<Prefs> = {
        path: "/api/notifications/extras",
        apply: (data) => ({ ...data, extras: withExtra(data.extras, path, value) }),
        body: ({ extras }) => ({ extras, changed: [path] }),
        accept: ({ extras }, data) => ({ ...data, extras: isRecord(extras) ? parseExtras(extras) : data.extras }),
      };
      return own.choose(choice);
    }

    /** A field that what was typed leaves unchanged shows the kept value again. */
    function commit(path: string, value: unknown, field: Field): Promise<void> {
      const saved = chooseExtra(path, value);
      // The choice has been painted by now, since choose paints before it returns. With 100 kept,
      // a typed 150 comes out as 100 again: the drawn value is what it was, and the field has to
      // be told to show it.
      showDrawnValue(field);
      return saved;
    }

    bindActions(host, elements.notifViewSeg, {
      click: {
        "notif-view"(chosen) {
          view = chosen;
          paint();
        },
      },
    });
    bindActions(host, elements.notifPrefsGrid, {
      click: {
        "notif-texts"(kind) {
          openKind = openKind === kind ? "" : kind;
          paint();
        },
      },
      change: {
        "notif-channel"(channel, field) {
          // The position is taken from the field after the press; the data is not consulted for
          // it.
          const isOn = field instanceof HTMLInputElement && field.checked;
          const kind = field.dataset.notifKind ?? "";
          // The view at the moment of the press decides whose settings change.
          if (view === OWN) return chooseOwn(kind, channel as Channel, isOn);
          return choosePreset(view, kind, channel as Channel, isOn);
        },
      },
    });
    // The value of each mark is the path itself, such as "belowPlanAlert.threshold". The percent
    // goes through typedPercent first, so a typed 0 means no threshold and doesn't become 1.
    bindActions(host, elements.notifExtras, {
      change: {
        "notif-rule": (path, field) => chooseExtra(path, field instanceof HTMLInputElement && field.checked),
        "notif-percent": (path, field) => commit(path, typedPercent(field.value), field),
        // Half a time is empty: the person is still typing.
        "notif-time": (path, field) => field.value && chooseExtra(path, field.value),
      },
    });
    // A time left empty is committed here, when its field loses the focus, and parsing turns it
    // into the default, such as 23:00 for the start of quiet hours. The listener sits on the
    // container, which works because focusout bubbles, while blur doesn't.
    elements.notifExtras.addEventListener(
      "focusout",
      ({ target }) => {
        if (!(target instanceof HTMLInputElement) || !target.dataset.notifTime || target.value) return;
        void commit(target.dataset.notifTime, "", target);
      },
      { signal: host.signal },
    );

    return {
      loadNotifPrefs() {
        // Not waited for: the settings load whether or not the push switch is ready.
        void globals.mountPushSwitch(elements.notifPushOptInWrap);
        return prefs.load(host);
      },
      // Paints first, so that the choice of views is hidden from whoever may not edit for all. The
      // texts are asked for after the presets have loaded; if those fail, they are not requested.
      async initNotifRoleDefaults() {
        paint();
        return editsForAll() && (await roles.load(host)) && texts.load(host);
      },
    };
  },
});
