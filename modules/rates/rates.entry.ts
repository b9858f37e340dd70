// The settings' tab «Ставки»: what photographers earn across the network, and its operations settings.
import type { OpsSettings, RateConfig, RateValues } from "../../contracts/rates";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { showDrawnValue } from "../../lib/dom/patch-fields";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { createForm } from "../../lib/screen/form";
import { createRead } from "../../lib/screen/read";
import { ratesHtml, readRates, relabelBands, showDrawnRates } from "./levels";
import { OPERATION_FIELDS, operationsHtml } from "./operations";

declare global {
  interface Globals {
    /** Shows the tab to those who may see the rates, and reads them. The settings' page must be there. */
    setupRatesAdmin(): Promise<unknown>;
  }
}

const SIGN = "₽";

export default defineEntry({
  offers: ["setupRatesAdmin"],
  mount(host) {
    const elements = findElements({
      ratesTabBtn: "button",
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
    const sees = () => {
      const { profile } = host.state;
      return profile?.can_manage_users === true || Boolean(profile?.read_only_admin && profile.can_view_all);
    };

    const rates = createRead<RateConfig>(host, {
      url: () => (sees() ? "/api/rates" : undefined),
      parse: (reply) => reply as unknown as RateConfig,
      paint: paintRates,
      notice: () => elements.ratesNotice,
      failure: "Не удалось загрузить ставки",
      skeletonLines: 3,
    });
    const operations = createRead<OpsSettings & { canEdit: boolean }>(host, {
      url: () => (sees() ? "/api/ops-settings" : undefined),
      parse: (reply) => reply as unknown as OpsSettings & { canEdit: boolean },
      paint(settings) {
        elements.opsSettingsBlock.hidden = !settings;
        if (!settings || operationsForm.isDirty()) return;
        patch(elements.opsSettingsFields, operationsHtml(settings));
        // An emptied field stands for the factory value, which may be the one that it had.
        for (const field of opsSettingsForm.querySelectorAll("input")) showDrawnValue(field);
        operationsForm.markClean();
        lock(opsSettingsForm, !settings.canEdit);
      },
      failure: "Не удалось загрузить настройки",
    });

    const save = createCommand(host, { failure: "Ошибка сохранения", keyField: false });
    const form = createForm<RateValues>(host, ratesForm, {
      read: (fields) => readRates(fields, rates.data as RateConfig, SIGN),
      send: (body) => save.send({ path: "/api/rates", body }),
      success: "Проценты сохранены",
      done: adopt,
    });
    const operationsForm = createForm<object>(host, opsSettingsForm, {
      read: (fields) =>
        Object.fromEntries(
          OPERATION_FIELDS.map((name) => {
            const text = fields.text(name);
            if (text && !/^\d+$/.test(text)) fields.refuse("Нужно целое число", name);
            return [name, text ? Number(text) : null];
          }),
        ),
      send: (body) => save.send({ path: "/api/ops-settings", body }),
      success: "Общие настройки сохранены",
      done: () => operations.reload(),
    });

    function lock(element: HTMLFormElement, isLocked: boolean): void {
      for (const field of element.querySelectorAll<HTMLInputElement>("input")) field.disabled = isLocked;
      for (const button of element.querySelectorAll<HTMLElement>("button")) button.hidden = isLocked;
    }

    /** What an administrator has typed and not saved is never painted over. */
    function paintRates(config: RateConfig | undefined): void {
      elements.ratesForm.hidden = elements.ratesNote.hidden = !config;
      if (config && form.isDirty()) return;
      patch(elements.ratesGrid, config ? ratesHtml(config, SIGN) : html``);
      showDrawnRates(ratesForm, SIGN);
      form.markClean();
      if (config) lock(ratesForm, !config.canEdit || isReadOnlyProfile(host.state.profile ?? {}));
    }

    /** The open city may pay by rates of its own, so the workday's preview reads its city's. */
    async function adopt(): Promise<void> {
      form.begin();
      await Promise.all([rates.reload(), globals.hydrateSalaryRates()]);
    }

    async function reset(): Promise<void> {
      const factory = rates.data?.defaults;
      const question = "Сбросить все проценты и границы к заводским значениям?";
      if (!factory || !(await host.confirm(question))) return;
      const outcome = await save.send({ path: "/api/rates", body: factory, control: elements.ratesResetButton });
      if (outcome.kind === "accepted") {
        host.toast("Сброшено к заводским", "success");
        await adopt();
      } else if ("message" in outcome) host.toast(outcome.message, "error");
    }

    bindActions(host, ratesForm, {
      click: { "rates-reset": reset },
      input: { "rate-bound": (_value, field) => relabelBands(ratesForm, field as HTMLInputElement, SIGN) },
    });

    return {
      setupRatesAdmin(): Promise<unknown> {
        elements.ratesTabBtn.hidden = elements.ratesAdminBlock.hidden = !sees();
        return sees() ? Promise.all([rates.load(), operations.load()]) : Promise.resolve();
      },
    };
  },
});
