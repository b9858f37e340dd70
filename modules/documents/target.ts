// Where new files go: the form of the classic view.

import type { Host } from "../../contracts/host";
import type { ElementsOf } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { byName } from "../../lib/domain/people";
import { withQuery } from "../../lib/net/api";
import { asRecords, asText } from "../../lib/parse";
import { createRead } from "../../lib/screen/read";
import type { View } from "./view";

export interface UploadTarget {
  /** Empty for a common file. A folder decides for what is put into it. */
  city: string;
  /** The open folder; empty for the root. */
  folder: string;
  /** The employee whom the files concern, or empty. */
  ownerId: string;
  category: string;
}

interface Choice {
  id: string;
  name: string;
}

type Elements = ElementsOf<{
  docsCitySelect: "select";
  docsEmployeeSelect: "select";
  docsCategoryInput: "input";
  docsCategoryList: "datalist";
}>;

function parseEmployees(rows: unknown): Choice[] {
  return asRecords(rows)
    .filter(({ status }) => status !== "fired")
    .map((row) => ({ id: asText(row.id), name: asText(row.full_name) || "—" }));
}

const optionHtml = (value: string, label: string) =>
  html`<option value="${value}" data-key="${value}">${label}</option>`;

export function createTarget(host: Host, view: View, elements: Elements) {
  const { docsCitySelect, docsEmployeeSelect, docsCategoryInput, docsCategoryList } = elements;
  const city = () => docsCitySelect.value;
  /** Whose employees have been read at least once. */
  const known = new Set<string>();

  const employees = createRead<Choice[]>(host, {
    url: () => (city() ? withQuery("/api/employees", { city: city() }) : undefined),
    parse: (reply) => parseEmployees(reply.employees),
    paint: paintEmployees,
    onStatus: paintEmployees,
    failure: "Не удалось загрузить сотрудников",
  });

  function emptyChoice(): string {
    const { loading, failure, hasData } = employees.status;
    if (hasData) known.add(city());
    else if (loading) return "Загружаем сотрудников…";
    else if (failure && known.has(city())) return "Сотрудники не загрузились — повтори выбор города";
    else if (failure) return "— сотрудники доступны при связи —";
    return "— не привязывать —";
  }

  function paintEmployees(): void {
    const people = byName(employees.data ?? [], ({ name }) => name).map(
      ({ id, name }) => html`<option value="${id}" data-key="${id}" data-i18n-skip>${name}</option>`,
    );
    patch(docsEmployeeSelect, html`${optionHtml("", emptyChoice())}${people}`);
  }

  /** Another city has other employees. */
  function setCity(code: string): void {
    paintCities();
    docsCitySelect.value = code;
    docsEmployeeSelect.value = "";
    void employees.load();
  }

  function paintCities(): void {
    const cities = host.state.cities.map(({ code, title }) => optionHtml(code, title ?? code));
    patch(docsCitySelect, html`${optionHtml("", "— без города —")}${cities}`);
  }

  docsCitySelect.addEventListener("change", () => setCity(city()), { signal: host.signal });

  return {
    setCity,
    read: (): UploadTarget => ({
      city: city(),
      folder: view.folder,
      ownerId: docsEmployeeSelect.value,
      category: docsCategoryInput.value.trim(),
    }),
    /** Whatever was chosen stays. What is put into a common folder is common, so no city is asked for there. */
    paint(categories: readonly string[], isCommonFolder: boolean): void {
      docsCitySelect.closest("label")?.toggleAttribute("hidden", isCommonFolder);
      paintCities();
      patch(docsCategoryList, html`${categories.map((name) => html`<option value="${name}"></option>`)}`);
    },
  };
}
