// What a network of photographers keeps: contracts and permits of each city, and instructions for all of them.
import { sha256 } from "@noble/hashes/sha2";
import { addDaysIso } from "../../../lib/domain/dates";
import { DAY_MS } from "../../../lib/durations";
import { seededPicture } from "../../galleries/seed/pictures";
import { sha256Of, toHex } from "../../ground/bytes";
import { type City, timestamp, type World } from "../../ground/world";
import { pdfSaying } from "../../seed/files";
import { mainIdOf } from "../../team/aliases";
import type { Drive, Folder, StoredDocument } from "../records";

/**
 * Counts the papers in the season's folder of the first city. Age is worked out from it too: paper
 * 64 gets 10 + 64 - 64 = 10 days and paper 1 gets 10 + 64 - 1 = 73, so higher numbers are newer.
 */
const ACTS = 64;

/**
 * A short description of one document, which `add` completes with an id, a place, an owner and
 * times. Whatever is left out becomes an empty string in the stored record, not undefined.
 */
interface Sample {
  name: string;
  title?: string;
  category?: string;
  /** Days before the start. */
  age: number;
  /** Days after it, or before it when negative. */
  expires?: number;
  /**
   * An index into the team of the city's seed, not an id. Zero is a real value here, so its
   * absence has to be tested against undefined.
   */
  employee?: number;
  /** Makes it a note. */
  text?: string;
  /**
   * Without a folder the document gets an empty `folderId`, the same mark that a top folder has
   * for its parent.
   */
  folder?: Folder;
}

/**
 * UTF-8 bytes, so a document's size counts bytes: a Russian letter takes two of them.
 */
const encoded = (text: string) => new Uint8Array(new TextEncoder().encode(text));

/**
 * The ending of the name decides first, then the presence of `text`. A name in .png gets a picture
 * even if it has a text.
 */
function fileOf({ name, text }: Sample, place: number): Pick<StoredDocument, "type" | "content" | "sha256"> {
  // Six pictures are used in turn: place 5 takes number 5, place 6 takes number 0.
  if (name.endsWith(".png")) return seededPicture(place % 6);
  // The place is written into the PDF, so two samples with one name, such as the two scans of a
  // city, still differ in content and hash. Notes carry no place: the same text in two cities
  // gives the same hash.
  const content = encoded(text ?? pdfSaying(`Sample document No. ${place}`));
  return { type: text === undefined ? "application/pdf" : "text/plain", content, sha256: toHex(sha256(content)) };
}

/**
 * Builds the drive from the start time and the cities alone, with no random ids. The order of
 * calls matters: a folder's id comes from how many were made before it, a document's from its
 * place, so anything inserted in the middle changes the ids of all that follow.
 */
export function seedDrive(world: World): Drive {
  const drive: Drive = { documents: [], folders: [], lastPlace: 0 };
  // Only the date part is kept, because expiry is counted in whole days.
  const today = timestamp(world.startedAt).slice(0, 10);

  function folder(name: string, city: City | null, parent?: Folder): Folder {
    // The count is read before the push, so the first folder is hashed as number 0.
    const id = sha256Of(`folder ${drive.folders.length}`).slice(0, 32);
    // A parent has to be made before its child, since the child copies its id.
    const made = { id, name, parentId: parent?.id ?? "", city };
    drive.folders.push(made);
    return made;
  }

  // A sample without a city belongs to the whole network and can have no owner, because the owner
  // is looked up in the city's team. The minutes taken off `storedAt` by place keep documents of
  // one age apart: places 4 and 5, both 25 days old, are stored a minute from each other.
  function add(city: City | null, sample: Sample): void {
    // Raised before use, so places start at 1 and `lastPlace` is left at the last one given.
    drive.lastPlace += 1;
    const place = drive.lastPlace;
    const { name, title = "", category = "", age, expires, employee, text } = sample;
    drive.documents.push({
      id: sha256Of(`document ${place}`).slice(0, 32),
      ...fileOf(sample, place),
      name,
      title,
      category,
      city,
      place,
      folderId: sample.folder?.id ?? "",
      employeeId: mainIdOf(world, (employee !== undefined && city?.seed.team[employee]?.id) || ""),
      uploadedByName: city ? "Ольга Громова" : "Виктор Лерант",
      storedAt: world.startedAt - age * DAY_MS - place * 60_000,
      expiresAt: expires === undefined ? "" : addDaysIso(today, expires),
      isNote: text !== undefined,
    });
  }

  const guides = folder("Инструкции", null);
  const techniques = folder("Приёмы съёмки", null, guides);
  // Nothing is put here, so the drive also has an empty folder to show.
  folder("Черновики", null, guides);
  const brand = folder("Фирменный стиль", null);
  const common: Sample[] = [
    { name: "pravila-raboty.pdf", title: "Правила работы на точке", category: "Инструкции", age: 40 },
    { name: "policy.pdf", title: "Политика обработки данных", category: "Юридическое", age: 200, expires: 160 },
    { name: "Памятка.pdf", category: "Инструкции", age: 12, folder: guides },
    { name: "Свет у воды.pdf", category: "Инструкции", age: 25, folder: techniques },
    { name: "Пример кадра.png", category: "Инструкции", age: 25, folder: techniques },
    { name: "Логотип.png", category: "Реклама", age: 90, folder: brand },
    {
      name: "Что взять на смену.txt",
      title: "Что взять на смену",
      category: "Инструкции",
      age: 3,
      text: "Камера, два аккумулятора, карта памяти, накидка с логотипом.\nПроверь время на камере.",
    },
  ];
  for (const sample of common) add(null, sample);

  // The common samples took places 1 to 7, so the first city's own begin at 8.
  for (const [number, city] of world.cities.entries()) {
    const contracts = folder("Договоры", city);
    const permits = folder("Разрешения", city);
    const archive = folder("Архив", city, contracts);
    folder("На подпись", city, contracts);
    const samples: Sample[] = [
      {
        name: "arenda.pdf",
        title: "Договор аренды киоска",
        category: "Договоры",
        age: 345,
        expires: 5,
        folder: contracts,
      },
      { name: "Договор с типографией.pdf", category: "Договоры", age: 120, expires: 245, folder: contracts },
      { name: "Договор аренды прошлого сезона.pdf", category: "Договоры", age: 700, expires: -335, folder: archive },
      { name: "Разрешение на съёмку.pdf", category: "Разрешения", age: 60, expires: 20, folder: permits },
      { name: "Разрешение на размещение.pdf", category: "Разрешения", age: 400, expires: -3, folder: permits },
      { name: "medkniga.pdf", title: "Медицинская книжка", category: "Сотрудники", age: 30, expires: 335, employee: 0 },
      { name: "Скан.pdf", category: "Сотрудники", age: 9, employee: 1 },
      { name: "Скан.pdf", category: "Сотрудники", age: 8, employee: 2 },
      { name: "Схема точек.png", category: "Точки", age: 1 },
      {
        name: "Телефоны охраны.txt",
        title: "Телефоны охраны",
        category: "Точки",
        age: 2,
        text: "Набережная: пост у входа, круглосуточно.\nПарк: до 22:00.",
      },
    ];
    for (const sample of samples) add(city, sample);
    // Only the first city, number 0, goes on to the long folder; the others end with their ten
    // samples.
    if (number) continue;
    const acts = folder("Акты за сезон", city);
    // Counts down so that places rise with age: paper 64 is added first and is the newest, by days
    // as well as by minutes.
    for (let act = ACTS; act > 0; act--) {
      add(city, { name: `Акт № ${act}.pdf`, category: "Акты", age: 10 + ACTS - act, folder: acts });
    }
  }
  return drive;
}
