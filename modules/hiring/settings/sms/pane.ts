// «Напоминания кандидатам»: one read, shown as the summary, the cities, the form and the log.
import type { HiringSmsCity } from "../../../../contracts/hiring-sms";
import type { Host } from "../../../../contracts/host";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { paint, paintText } from "../../../../lib/dom/paint";
import { patch } from "../../../../lib/dom/patch";
import { asNumber } from "../../../../lib/parse";
import { bindActions } from "../../../../lib/screen/actions";
import { createCommand } from "../../../../lib/screen/command";
import { tabsHtml } from "../../../../lib/screen/look/controls";
import { bindLook } from "../../../../lib/screen/look/keyboard";
import { report } from "../../../../lib/screen/outcome";
import { createRead, type Read } from "../../../../lib/screen/read";
import { createSmsEditor } from "./editor";
import {
  cityChipHtml,
  cityListHtml,
  cityOptionsHtml,
  logHtml,
  providerChipHtml,
  roubles,
  stateLineHtml,
  summaryHtml,
} from "./markup";
import { parseConfig, parseSmsSettings, type SmsSettings } from "./settings";
import { createSmsTestDialog } from "./test-dialog";

const TABS = [
  { value: "cities", label: "Города" },
  { value: "templates", label: "Сообщения" },
  { value: "provider", label: "Подключение МТС" },
  { value: "log", label: "История" },
];
/**
 * An empty reply put through the same parser gives empty lists and a blank config, so the renderer
 * can draw before the first read lands without testing for missing data.
 */
const NOTHING = parseSmsSettings({});

export function createSmsPane(host: Host) {
  const { hiringSmsSettings: section, ...elements } = findElements({
    hiringSmsSettings: "element",
    hiringSmsProvider: "element",
    hiringSmsTestBtn: "button",
    hiringSmsSummary: "element",
    hiringSmsTabs: "element",
    hiringSmsFields: "fieldset",
    hiringSmsCitySearch: "input",
    hiringSmsCities: "element",
    hiringSmsCitySelect: "select",
    hiringSmsCityHead: "element",
    hiringSmsTokenLine: "element",
    hiringSmsSenderLine: "element",
    hiringSmsState: "element",
    hiringSmsLogCity: "select",
    hiringSmsLogKind: "select",
    hiringSmsLogState: "select",
    hiringSmsLog: "element",
  });
  // It holds the value of a TABS entry and is compared below with the words in the panels'
  // data-sms-panel attribute, so the two must be spelt alike.
  let tab = "cities";
  // Empty means no city is chosen. Both chosenCity and chooseHiringSmsCity write it, and the
  // renderer takes the city's heading and the disabled state of the form from it.
  let selectedCity = "";
  const check = createCommand(host, { failure: "МТС не ответил", keyField: false });
  // The type is written out because the paint callback uses the editor while the editor is given a
  // function that returns this read. The callback must not run before the editor is created
  // further down, since a const cannot be used before its declaration.
  const read: Read<SmsSettings> = createRead<SmsSettings>(host, {
    url: () => "/api/hiring/v2/sms-settings?limit=100",
    bare: true,
    parse: parseSmsSettings,
    // The editor goes first: whatever chosenCity does to selectedCity while the editor is shown
    // has to be settled before the renderer marks the chosen city.
    paint(settings) {
      if (settings) editor.show(settings);
      renderHiringSmsSettings();
    },
    onStatus: renderHiringSmsSettings,
    failure: "Не удалось загрузить SMS",
  });
  const editor = createSmsEditor(host, { read: () => read, city: chosenCity, showTab: selectHiringSmsTab });
  // Once a test has gone through, the log is opened and read again, so that the new message can be
  // seen there. The reload's promise is returned, which lets the dialog hand it on.
  const testDialog = createSmsTestDialog(host, () => {
    selectHiringSmsTab("log");
    return read.reload();
  });
  // A plain lookup that leaves the selection alone, unlike chosenCity. It gives undefined before
  // the first read and for a code that is not in the list.
  const smsCity = (code = selectedCity) => read.data?.cities.find((city) => city.code === code);

  // The choice falls through three candidates: the city already selected, the host's current city,
  // then the first in the list. If "a" was selected but the new list holds only "b" and "c" and
  // the host stands on "c", the result is "c". The code found is written back to selectedCity, or
  // an empty string when there are no cities.
  function chosenCity({ cities }: SmsSettings): HiringSmsCity | undefined {
    const named = (code: string) => cities.find((city) => city.code === code);
    const city = named(selectedCity) ?? named(host.city.code()) ?? cities[0];
    selectedCity = city?.code ?? "";
    return city;
  }

  // The extra true sets this call apart from the one made after an ordinary read. It is used where
  // a person reloaded the settings or moved to another city, and it does nothing until there is
  // data.
  function populateHiringSmsForm(): void {
    if (read.data) editor.show(read.data, true);
  }

  // Everything is drawn from the read, the tab, the selected city and the present values of the
  // search and filter fields, so any event may call this with no arguments.
  function renderHiringSmsSettings(): void {
    const { data: settings = NOTHING, status } = read;
    const { config, cities } = settings;
    // A quiet failure puts no message on the page.
    const error = status.failure && status.failure.mode !== "quiet" ? status.failure.message : "";
    const loading = { isLoading: status.loading === "load", error };
    const city = smsCity();
    // A 403 takes the whole section away, while other failures leave it in place with their
    // message.
    section.hidden = status.failure?.status === 403;
    // Without a city there is nobody to write for, so the test button is switched off, and
    // disabling the fieldset switches off the controls inside it with one flag.
    elements.hiringSmsTestBtn.disabled = !city;
    elements.hiringSmsFields.disabled = !city;
    paint(elements.hiringSmsProvider, providerChipHtml(config, loading));
    paint(elements.hiringSmsSummary, summaryHtml(settings));
    paint(elements.hiringSmsState, stateLineHtml(config, loading));
    patch(
      elements.hiringSmsTabs,
      tabsHtml({ label: "Настройки SMS", mark: "data-sms-tab", chosen: tab, choices: TABS }),
    );
    // The attribute is a list split at spaces, so one panel can serve several tabs: "cities
    // templates" stays visible on both of those and is hidden on "provider" and "log".
    for (const panel of section.querySelectorAll<HTMLElement>("[data-sms-panel]"))
      panel.hidden = !panel.dataset.smsPanel?.split(" ").includes(tab);

    patch(elements.hiringSmsCities, cityListHtml(cities, elements.hiringSmsCitySearch.value, selectedCity));
    paint(elements.hiringSmsCitySelect, cityOptionsHtml(cities, selectedCity));
    // The value is set after the options are painted, because a select can take only a value that
    // one of its options has. This also puts the field back when a change of city was declined.
    elements.hiringSmsCitySelect.value = selectedCity;
    paint(
      elements.hiringSmsCityHead,
      html`${city && [html`<h3 class="title">${city.title}</h3>`, cityChipHtml(city, "inEditor")]}`,
    );
    paintText(
      elements.hiringSmsTokenLine,
      config.tokenConfigured ? "Токен сохранён · значение скрыто" : "Токен ещё не сохранён",
    );
    paintText(
      elements.hiringSmsSenderLine,
      config.naming
        ? `${config.naming} · отправка заработает после согласования и успешного теста`
        : "Укажи согласованное имя отправителя",
    );

    const { hiringSmsLogCity: place, hiringSmsLogKind: kind, hiringSmsLogState: state } = elements;
    // The city options go in before the filters are read, so place.value is taken from the current
    // list.
    patch(place, html`<option value="">Все города</option>${cityOptionsHtml(cities, "")}`);
    // An empty filter lets everything through, and the three are joined by "and": with only the
    // kind set to "reminder", reminders of all cities and states remain.
    const passes = ({ value }: HTMLSelectElement, own: string) => !value || value === own;
    const items = settings.items.filter(
      (item) => passes(place, item.cityCode) && passes(kind, item.kind) && passes(state, item.state),
    );
    patch(elements.hiringSmsLog, logHtml(items, loading));
  }

  function selectHiringSmsTab(next: string): void {
    tab = next;
    renderHiringSmsSettings();
  }

  /** As asked by a person, it takes the place of what was not saved. */
  async function loadHiringSmsSettings(): Promise<void> {
    // The form is refilled only if the reload reports success by a truthy result. Otherwise what
    // was typed stays.
    if (await read.reload()) populateHiringSmsForm();
  }

  // Both the city list and the select come here. Choosing the same city again or an unknown code
  // changes nothing and asks nothing.
  async function chooseHiringSmsCity(code: string): Promise<void> {
    if (code === selectedCity || !smsCity(code)) return;
    // The question is put only when the editor holds unsaved changes, so that a plain switch is
    // not interrupted.
    const mayLeave = !editor.isDirty() || (await host.confirm("Переключить город без сохранения изменений?"));
    if (mayLeave) {
      selectedCity = code;
      populateHiringSmsForm();
    }
    // This runs after a refusal too: the select already shows the city just picked and has to
    // return to the one still being edited.
    renderHiringSmsSettings();
  }

  async function testHiringSmsConnection(_: string, control: HTMLElement): Promise<void> {
    const outcome = await check.send({ path: "/api/hiring/v2/sms-settings/test", body: {}, control });
    if (outcome.kind !== "accepted") return void report(host, outcome);
    const { config, balance } = outcome.reply;
    // Only the config inside the held settings is replaced, through the same parser as a full
    // read. The cities and the log stay as they were, and no second request is needed.
    if (config) read.amend((settings) => ({ ...settings, config: parseConfig(config) }));
    host.toast(`МТС доступен · баланс ${roubles(asNumber(balance))}`, "success");
  }

  bindLook(section, host.signal);
  bindActions(host, section, {
    click: {
      "sms-refresh": loadHiringSmsSettings,
      "sms-tab": selectHiringSmsTab,
      "sms-city": chooseHiringSmsCity,
      "sms-check": testHiringSmsConnection,
      "sms-test": () => read.data && testDialog.open({ settings: read.data, city: selectedCity }),
    },
    change: { "sms-city-select": (_, { value }) => chooseHiringSmsCity(value) },
    input: { "sms-filter": renderHiringSmsSettings },
  });
  // What is typed stays while its person looks at another tab of the settings.
  return { load: () => read.reload(), refresh: read.refresh };
}
