// The settings' tab «Ставки»: what photographers earn across the network, and its operations settings.
import type { OpsSettingsReply, RateConfig } from "../../contracts/rates";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { withoutBlanks, withoutCurrency } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { createRead } from "../../lib/screen/read";
import { createSharedForm } from "../../lib/screen/shared-form";
import { ratesHtml, rateValuesOf, readRates, relabelAllBands, relabelBands } from "./levels";
import { OPERATION_FIELDS, operationsHtml } from "./operations";
import { mayEdit, parseRates, readRateConfig } from "./record";

declare global {
  interface Globals {
    /** Reads them for those who may see them. The settings' page must be there. */
    setupRatesAdmin(): Promise<unknown>;
  }
}

/**
 * Given alike to the drawing, the relabelling and the reading of rates, so that all of them go by
 * one sign.
 */
const SIGN = "₽";

export default defineEntry({
  offers: ["setupRatesAdmin"],
  // The reads and the forms refer to each other: a read's paint shows its form, and a form's
  // source is its read. The paints name forms that are declared further down, so no read may paint
  // before mount has got past them.
  mount(host) {
    const elements = findElements({
      ratesAdminBlock: "element",
      ratesNotice: "element",
      ratesForm: "form",
      ratesGrid: "element",
      ratesNote: "element",
      ratesHint: "element",
      ratesSaveButton: "button",
      ratesResetButton: "button",
      opsSettingsBlock: "element",
      opsSettingsForm: "form",
      opsSettingsFields: "element",
      opsSettingsHint: "element",
      opsSaveButton: "button",
    });
    const { ratesForm, opsSettingsForm } = elements;
    // Worked out anew at each call, so it follows a profile that changes after mounting. Without a
    // profile it is false.
    const sees = () => {
      const { profile } = host.state;
      return profile?.can_manage_users === true || Boolean(profile?.read_only_admin && profile.can_view_all);
    };

    const rates = createRead<RateConfig>(host, {
      url: () => (sees() ? "/api/rates" : undefined),
      parse: readRateConfig,
      paint: paintRates,
      notice: () => elements.ratesNotice,
      failure: "Не удалось загрузить ставки",
      skeletonLines: 3,
    });
    const operations = createRead<OpsSettingsReply>(host, {
      // Narrower than `sees`: a manager of users who is no owner gets the rates, but no address
      // for these settings.
      url: () => (host.state.profile?.is_owner ? "/api/ops-settings" : undefined),
      parse: (reply) => reply as unknown as OpsSettingsReply,
      paint(settings) {
        // The block stays out of sight until there are settings to show.
        elements.opsSettingsBlock.hidden = !settings;
        if (settings) operationsForm.show(settings);
      },
      failure: "Не удалось загрузить настройки",
    });

    const save = createCommand(host, { failure: "Ошибка сохранения", keyField: false });
    const form = createSharedForm<RateConfig>(host, ratesForm, {
      source: () => rates,
      parse: parseRates,
      draw(config) {
        patch(elements.ratesGrid, ratesHtml(config, SIGN));
        // Locking comes after the patch, because it goes through the inputs that the patch has
        // just put there.
        lock(ratesForm, !mayEdit(config, host.state.profile));
      },
      shown: () => relabelAllBands(ratesForm, SIGN),
      read: (fields, held) => readRates(fields, held, SIGN),
      valuesOf: rateValuesOf,
      send: (body) => save.send({ path: "/api/rates", body }),
      success: "Проценты сохранены",
      // The open city may pay by rates of its own, so the workday's preview reads its city's.
      saved: () => globals.hydrateSalaryRates(),
    });
    const operationsForm = createSharedForm<OpsSettingsReply>(host, opsSettingsForm, {
      source: () => operations,
      // One known name is enough to take a reply for settings. A reply with none of them gives
      // undefined.
      parse: (reply) =>
        OPERATION_FIELDS.some((name) => name in reply) ? (reply as unknown as OpsSettingsReply) : undefined,
      draw(settings) {
        patch(elements.opsSettingsFields, operationsHtml(settings));
        lock(opsSettingsForm, !mayEdit(settings, host.state.profile));
      },
      read: (fields) =>
        Object.fromEntries(
          OPERATION_FIELDS.map((name) => {
            // Checked as text once blanks and the currency sign are gone. «0» is a non-empty text
            // and becomes 0, an empty field becomes null, and «1.5» or «-5» is refused at its own
            // field.
            const text = withoutBlanks(withoutCurrency(fields.text(name)));
            if (text && !/^\d+$/.test(text)) fields.refuse("Нужно целое число", name);
            return [name, text ? Number(text) : null];
          }),
        ),
      // Keyed by the same names as what `read` returns.
      valuesOf: (settings) => Object.fromEntries(OPERATION_FIELDS.map((name) => [name, settings[name]])),
      async send(body, drawn) {
        // Compares the percent that the form was drawn with to the one about to be sent. If the
        // person declines, nothing is sent and undefined is returned in place of an outcome.
        const isWanted = await mayPayLeaders(drawn.newCityAdminPct, asRecord(body).newCityAdminPct);
        return isWanted ? save.send({ path: "/api/ops-settings", body }) : undefined;
      },
      success: "Общие настройки сохранены",
    });

    /** A running city without a share of its own goes by that of new ones. Since the form was read, it may have got one. */
    async function mayPayLeaders(now: number, wanted: unknown): Promise<boolean> {
      // An untouched percent, say 35 and still 35, needs neither a new read nor a question. A
      // cleared field is null, which differs from any number, so it goes on.
      if (wanted === now) return true;
      await operations.reload();
      const paid = (operations.data?.inheriting ?? []).map(({ city, leader }) =>
        leader ? `${city} (${leader})` : city,
      );
      const question = `«Админ, %» изменит зарплату и в работающих городах без своей доли: ${paid.join(", ")}. Закрытые дни останутся прежними.`;
      // With no city going by this share the save proceeds unasked.
      return !paid.length || host.confirm(question, { okLabel: "Изменить" });
    }

    // Works both ways: drawn again for someone who may edit, the same inputs are enabled and the
    // buttons come back.
    function lock(element: HTMLFormElement, isLocked: boolean): void {
      for (const field of element.querySelectorAll<HTMLInputElement>("input")) field.disabled = isLocked;
      for (const button of element.querySelectorAll<HTMLElement>("button")) button.hidden = isLocked;
    }

    function paintRates(config: RateConfig | undefined): void {
      // Without a config the form and its note are hidden and the grid is emptied, so that no
      // earlier rates stay in the page.
      elements.ratesForm.hidden = elements.ratesNote.hidden = !config;
      if (config) form.show(config);
      else patch(elements.ratesGrid, html``);
    }

    async function reset(): Promise<void> {
      const factory = rates.data?.defaults;
      const question = "Сбросить все проценты и границы к заводским значениям?";
      // `defaults` is an object even when the server named none, since parseRates builds it from
      // an empty record. Only its tiers tell whether there is anything to reset to, and they are
      // checked before the person is asked.
      if (!factory || !Object.keys(factory.tiers).length || !(await host.confirm(question))) return;
      const outcome = await save.send({ path: "/api/rates", body: factory, control: elements.ratesResetButton });
      if (outcome.kind === "accepted") {
        host.toast("Сброшено к заводским", "success");
        // This save goes past the form's own `send`, so the toast, the taking in of the reply and
        // the refresh of the salary rates are done here. An outcome that carries no message ends
        // in silence.
        await form.adopt(outcome.reply);
        await globals.hydrateSalaryRates();
      } else if ("message" in outcome) host.toast(outcome.message, "error");
    }

    bindActions(host, ratesForm, {
      click: { "rates-reset": reset },
      input: { "rate-bound": (_value, field) => relabelBands(ratesForm, field as HTMLInputElement, SIGN) },
    });

    return {
      setupRatesAdmin(): Promise<unknown> {
        // The block's visibility is set on each call, also for those who may not see it. For the
        // others both reads start together, and the promise waits for the two of them.
        elements.ratesAdminBlock.hidden = !sees();
        return sees() ? Promise.all([rates.load(), operations.load()]) : Promise.resolve();
      },
    };
  },
});
