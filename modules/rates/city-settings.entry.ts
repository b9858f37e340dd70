// One city's own rates and its two Telegram chats, in a dialog that any list of cities may open.
import type { CityRecord } from "../../contracts/city";
import type { CityChats, CityChatsReply, RateConfig } from "../../contracts/rates";
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { createForm } from "../../lib/screen/form";
import { fieldOf } from "../../lib/screen/form-fields";
import { createModal } from "../../lib/screen/modal";
import { currencySign } from "../../lib/screen/money-field";
import { createRead } from "../../lib/screen/read";
import { createSharedForm } from "../../lib/screen/shared-form";
import { ratesHtml, rateValuesOf, readRates, relabelAllBands, relabelBands } from "./levels";
import { mayEdit, parseChats, parseRates, readRateConfig } from "./record";

declare global {
  interface Globals {
    /** With `part` only that form. */
    openCitySettings(city: CityRecord, part?: "chats"): Promise<void>;
  }
}

type Chats = Pick<CityChats, "adminChat" | "workChat">;

const NO_CHATS: Chats = { adminChat: "", workChat: "" };

export default defineEntry({
  offers: ["openCitySettings"],
  mount(host) {
    const elements = findElements({
      citySettingsDialog: "dialog",
      citySettingsTitle: "element",
      citySettingsNotice: "element",
      citySettingsChatsNotice: "element",
      cityRatesForm: "form",
      cityRatesScope: "element",
      cityRatesGrid: "element",
      cityRatesHint: "element",
      cityChatsForm: "form",
      cityChatsHint: "element",
      cityChatsRestart: "button",
    });
    const { cityRatesForm, cityChatsForm } = elements;
    let city: CityRecord = { code: "" };
    let hasRates = true;
    /** What the fields were drawn from, or a colleague's by now. */
    let shownChats = NO_CHATS;
    let stay = new AbortController();
    const sign = () => currencySign(city.currency_code ?? city.currencyCode ?? "RUB");
    const mayWriteChats = () => host.state.profile?.is_admin === true && !isReadOnlyProfile(host.state.profile ?? {});

    const rates = createRead<RateConfig>(host, {
      url: () => (city.code && hasRates ? `/api/rates?city=${encodeURIComponent(city.code)}` : undefined),
      parse: readRateConfig,
      paint(config) {
        cityRatesForm.hidden = !config;
        if (config) ratesForm.show(config);
      },
      notice: () => elements.citySettingsNotice,
      failure: "Не удалось загрузить ставки",
      skeletonLines: 3,
    });
    const chats = createRead<CityChatsReply>(host, {
      url: () => (city.code && mayWriteChats() ? "/api/admin/tg-chats?titles=0" : undefined),
      parse: (reply) => ({ ...(reply as unknown as CityChatsReply), cities: parseChats(reply.cities) }),
      paint(reply) {
        cityChatsForm.hidden = !reply;
        if (!reply || chatsForm.isDirty()) return;
        showChats(chatsOf(reply));
        chatsForm.markClean();
      },
      notice: () => elements.citySettingsChatsNotice,
      failure: "Не удалось загрузить чаты",
    });

    function chatsOf(reply: CityChatsReply): Chats {
      return reply.cities.find(({ key }) => key === city.code) ?? NO_CHATS;
    }

    function showChats({ adminChat, workChat }: Chats): void {
      shownChats = { adminChat, workChat };
      for (const [name, value] of Object.entries(shownChats)) fieldOf(cityChatsForm, name).value = value;
    }

    const saveRates = createCommand(host, { failure: "Не удалось сохранить ставки", keyField: false });
    const saveChats = createCommand(host, { failure: "Не удалось сохранить чаты", keyField: false });
    const restartBot = createCommand(host, { failure: "Не удалось запустить рестарт", keyField: false });
    const ratesForm = createSharedForm<RateConfig>(host, cityRatesForm, {
      source: () => rates,
      parse: parseRates,
      draw(config) {
        patch(elements.cityRatesGrid, html`<div data-key="${city.code}">${ratesHtml(config, sign())}</div>`);
        const isEditable = mayEdit(config, host.state.profile);
        for (const field of cityRatesForm.querySelectorAll("input")) field.disabled = !isEditable;
        for (const button of cityRatesForm.querySelectorAll<HTMLElement>(".actions button"))
          button.hidden = !isEditable;
        paintText(
          elements.cityRatesHint,
          isEditable ? "Изменения применяются после сохранения." : "Только просмотр ставок города",
        );
      },
      shown: () => relabelAllBands(cityRatesForm, sign()),
      read: (fields, held) => readRates(fields, held, sign()),
      valuesOf: rateValuesOf,
      send: (body) => saveRates.send({ path: "/api/rates", body: { ...body, city: city.code }, about: city.code }),
      success: "Ставки сохранены",
      saved: () => globals.hydrateSalaryRates(),
    });
    const chatsForm = createForm<Partial<Chats>>(host, cityChatsForm, {
      read(fields) {
        const typed = { adminChat: fields.text("adminChat"), workChat: fields.text("workChat") };
        return {
          ...(typed.adminChat !== shownChats.adminChat && { adminChat: typed.adminChat }),
          ...(typed.workChat !== shownChats.workChat && { workChat: typed.workChat }),
        };
      },
      async send(changes) {
        if (!Object.keys(changes).length) {
          paintText(elements.cityChatsHint, "Ничего не изменилось");
          return undefined;
        }
        const names = Object.keys(changes) as (keyof Chats)[];
        const before = Object.fromEntries(names.map((name) => [name, shownChats[name]]));
        const body = { ...changes, before, city: city.code };
        return saveChats.send({ path: "/api/admin/tg-chats", method: "PUT", body, about: city.code });
      },
      present({ reply }) {
        const [current] = parseChats([reply.current]);
        return current && { show: () => showChats(current) };
      },
      success: false,
      async done(outcome, { isLate }) {
        if (isLate || outcome.kind !== "accepted") return;
        const needsRestart = outcome.reply.adminNeedsRestart === true;
        elements.cityChatsRestart.hidden = !needsRestart;
        paintText(elements.cityChatsHint, needsRestart ? "Сохранено · нужен рестарт бота" : "Сохранено");
        chatsForm.begin();
        await Promise.all([chats.reload(), globals.refreshCityChats()]);
      },
    });

    const modal = createModal(host, elements.citySettingsDialog, {
      isLocked: () => ratesForm.isSending() || chatsForm.isSending(),
      isDirty: () => ratesForm.isDirty() || chatsForm.isDirty(),
      closed() {
        stay.abort();
        rates.clear();
        chats.clear();
      },
    });
    for (const event of ["tarkel:account-changing", "tarkel:offline-access-paused"]) {
      window.addEventListener(event, () => modal.isOpen() && modal.close(), { signal: host.signal });
    }

    bindActions(host, elements.citySettingsDialog, {
      click: {
        "reset-city-rates"() {
          if (!rates.data || !Object.keys(rates.data.defaults.tiers).length) return;
          ratesForm.propose({ ...rates.data, ...rates.data.defaults });
          paintText(
            elements.cityRatesHint,
            "Заводские ставки подставлены. Проверьте значения и нажмите «Сохранить ставки».",
          );
        },
        async "restart-city-tg"(_value, control) {
          const outcome = await restartBot.send({ path: "/api/admin/tg-bot-restart", control });
          if (outcome.kind === "accepted") {
            elements.cityChatsRestart.hidden = true;
            paintText(elements.cityChatsHint, "Рестарт запущен");
          } else if ("message" in outcome) paintText(elements.cityChatsHint, outcome.message);
        },
      },
      input: {
        "rate-bound": (_value, field) => relabelBands(cityRatesForm, field as HTMLInputElement, sign()),
      },
    });

    return {
      async openCitySettings(next, part) {
        if (modal.isOpen()) modal.close();
        city = next;
        hasRates = part !== "chats";
        stay = new AbortController();
        const title = next.title ?? next.code;
        paintText(elements.citySettingsTitle, title);
        paintText(
          elements.cityRatesScope,
          `Действуют только в городе ${title}. Закрытые дни остаются по своим снимкам.`,
        );
        paintText(elements.cityChatsHint, "");
        elements.cityChatsRestart.hidden = true;
        ratesForm.begin();
        chatsForm.begin();
        modal.open();
        await Promise.all([rates.load(stay), chats.load(stay)]);
      },
    };
  },
});
