/*
 * Draws the sections about people and what they publish: the reader's own profile, broadcasts,
 * employees, posts and saved gallery photos. Employees and posts go through the shared listing,
 * which puts a creation form above the rows and the row's forms inside its card; the profile,
 * broadcasts and galleries draw themselves. A form gets the saved baseline as current, and its
 * build step turns the typed fields into the request body. The desk's seen set is shared between
 * sections and keeps a record or a form from being drawn twice.
 */
import type { GalleryPhotoMedia } from "../../../../contracts/stored-files";
import { warnOnFailure } from "../../../../lib/async";
import { canApproveBonus } from "../../../../lib/domain/approval-rights";
import { cityFacts } from "../../../../lib/domain/city";
import { globals } from "../../../../lib/globals";
import { asRecord, asRecords, asText } from "../../../../lib/parse";
import { isLease } from "../../operations/leases";
import type { Desk, Section, SectionForms } from "../desk";
import { FILES } from "../form/files";
import { cityCap, staff } from "../gates";
import { phone } from "../values";
import { addEntry, addLine, type ListingParts, listing, type Row } from "./listing";
import { ownChange } from "./words";

/**
 * Turns the one choice of the select into the list that the request carries: "both" becomes two
 * channels. The keys must match the choices of the work chat form below.
 */
const CHANNELS: Readonly<Record<string, readonly string[] | undefined>> = {
  telegram: ["telegram"],
  vk: ["vk"],
  both: ["telegram", "vk"],
};

const PROFILE_FORM = "profile:self";

export const profileForms: SectionForms = (place, section, desk) => {
  const { offlineCurrent } = section.value;
  // Without a baseline the profile is only listed. The mark is not set here, so a later section
  // that has one can still bring the form.
  if (!offlineCurrent) return listing()(place, section, desk);
  if (desk.seen.has(PROFILE_FORM)) return;
  desk.seen.add(PROFILE_FORM);
  desk.form(place, section, {
    key: PROFILE_FORM,
    title: "Контакты и фото профиля",
    fields: [
      { name: "full_name", label: "Фамилия и имя" },
      { name: "phone", label: "Телефон" },
      { name: "contact_telegram", label: "Telegram" },
      { name: "email", label: "Email" },
      {
        name: "clearAvatar",
        label: "Удалить прежнее фото",
        type: "select",
        choices: [
          ["no", "Сохранить"],
          ["yes", "Удалить"],
        ],
      },
    ],
    initial: { ...asRecord(asRecord(offlineCurrent).row), clearAvatar: "no" },
    files: FILES.profilePhoto,
    // clearAvatar is a choice of this form and not a contact, so it is taken out of the typed
    // fields. A new photo outweighs it: with a file chosen, "yes" is ignored and only photos is
    // sent. "no" without a file sends the contacts alone.
    build({ fields: { clearAvatar, ...typed }, files }) {
      // The first city of the profile decides by which country's rules the phone is read.
      const [home = ""] = desk.profile().cities ?? [];
      const contacts = { ...typed, phone: phone(typed.phone, cityFacts(desk.cities(), home).country) };
      if (files.length) return { ...contacts, photos: files };
      return clearAvatar === "yes" ? { ...contacts, clearAvatar: true } : contacts;
    },
    operation: "profile.edit",
    path: "/api/profile",
    city: "personal",
    current: offlineCurrent,
    entityKey: PROFILE_FORM,
  });
};

export const broadcastForms: SectionForms = (place, section, desk) => {
  const { offlineCurrent: current, targets } = section.value;
  // The mark is set only after this check, so a section lacking the baseline or the targets does
  // not block a later one.
  if (!current || !Array.isArray(targets) || desk.seen.has("broadcasts")) return;
  desk.seen.add("broadcasts");
  addLine(
    place,
    "Сохраняется запрос на рассылку. Получатели и права проверятся при отправке; доставка выполняется отдельно.",
  );
  // Both forms share the baseline and entityKey; only their own keys and the mode in the body tell
  // them apart.
  const common = {
    operation: "broadcast.create",
    path: "/api/broadcasts",
    city: "personal",
    current,
    entityKey: "broadcast:create",
  };
  const text = { name: "text", label: "Текст сообщения", type: "textarea" } as const;
  // The personal form sends over Telegram alone, so only people whose tg is exactly true are
  // offered.
  const people = asRecords(targets)
    .filter(({ tg }) => tg === true)
    .map(({ id, name, city }) => [asText(id), `${asText(name)} · ${desk.cityTitle(asText(city))}`] as const);
  // The cities come from the baseline as pairs of code and title. Anything but an array leaves the
  // choice empty.
  const pairs = asRecord(current).cities;
  const cities = (Array.isArray(pairs) ? pairs : []).map(([code, title]) => [asText(code), asText(title)] as const);

  desk.form(place, section, {
    ...common,
    key: "broadcast:personal",
    title: "Личная рассылка",
    fields: [text, { name: "people", label: "Получатели", type: "multi", choices: people }],
    build({ fields }) {
      // Text of spaces alone is refused, yet accepted text is sent as typed, with its outer
      // spaces.
      if (!asText(fields.text).trim() || !fields.people?.length) throw new Error("Укажите текст и получателей");
      const scope = { kind: "people", employee_ids: fields.people };
      return { text: fields.text, mode: "personal", scope, channels: ["telegram"], options: {} };
    },
  });
  desk.form(place, section, {
    ...common,
    key: "broadcast:workchats",
    title: "Рассылка в рабочие чаты с вложением",
    fields: [
      text,
      { name: "cities", label: "Города", type: "multi", choices: cities },
      {
        name: "channel",
        label: "Канал",
        type: "select",
        choices: [
          ["telegram", "Telegram"],
          ["vk", "VK"],
          ["both", "Telegram и VK"],
        ],
      },
    ],
    files: FILES.broadcastPicture,
    // One picture at most is sent. Without it data, name and mime are absent from the body, not
    // empty.
    build({ fields, files: [file] }) {
      if (!asText(fields.text).trim() || !fields.cities?.length) throw new Error("Укажите текст и города");
      return {
        text: fields.text,
        mode: "workchats",
        scope: { kind: "cities", cities: fields.cities },
        channels: CHANNELS[asText(fields.channel)],
        options: {},
        ...(file && { data: file, name: file.name, mime: file.type }),
      };
    },
  });
};

const CONTACTS = [
  { name: "full_name", label: "Фамилия и имя" },
  { name: "phone", label: "Телефон" },
  { name: "telegram", label: "Telegram" },
];

/** The command carries the whole card as the dialog does; what is not asked here stays as the baseline has it. */
function employeeForm(place: Element, section: Section, row: Row | null, desk: Desk): void {
  const { city } = section;
  // Both gates must pass. For an existing employee the listing has already drawn the card, so a
  // refusal here takes away only the form.
  if (!staff(desk) || !cityCap(section, city)) return;
  // An empty id means creation, and everything below follows from it: key, title, operation, the
  // card's starting values and whether the form waits for the reader's own earlier change.
  const id = asText(row?.id);
  desk.form(place, section, {
    key: id ? `employee|${id}` : `employee|${city}|new`,
    title: id ? "Контакты и фото сотрудника" : "Новый сотрудник",
    fields: CONTACTS,
    initial: row ?? undefined,
    files: FILES.employeePhoto,
    build({ fields, files, baseline }) {
      // The baseline's rows is read here as one record, not a list. The typed contacts are spread
      // after it and win; a new card starts from the city and the status "active" instead.
      const card = id ? asRecord(asRecord(baseline).rows) : { city, status: "active" };
      const contacts = { ...fields, phone: phone(fields.phone, cityFacts(desk.cities(), city).country) };
      return { ...card, ...contacts, ...(files.length > 0 && { photos: files }) };
    },
    operation: id ? "employee.edit" : "employee.create",
    path: "/api/employees",
    city,
    current: row ? row._offlineCurrent : section.value.offlineCurrent,
    entityKey: id || `employees:${city}`,
    waitsForOwn: id ? ownChange("employee.") : undefined,
  });
}

/** Once per city, above the rows. */
function creation(form: (place: Element, section: Section, row: null, desk: Desk) => void): ListingParts["before"] {
  return (place, section, desk) => {
    const key = `${section.domain}|${section.city}|new`;
    // The mark holds the city, so two sections of one city give one form and two cities give two.
    // A section without a baseline leaves the mark free for a later one.
    if (section.value.offlineCurrent === undefined || desk.seen.has(key)) return;
    desk.seen.add(key);
    form(place, section, null, desk);
  };
}

export const employeeForms = listing({ before: creation(employeeForm), forms: employeeForm });

/**
 * A row without a city belongs to "all", while a post not yet written takes the city of its
 * section. postForm turns "all" back into an empty string in the body.
 */
const postCity = (section: Section, row: Row | null) => asText(row?.city) || (row ? "all" : section.city);

const isAuthor = (row: Row, desk: Desk) => asText(row.createdBy) === asText(desk.profile().id);

/** A decided post keeps its text. */
function mayEdit(row: Row, desk: Desk): boolean {
  return ["draft", "pending"].includes(asText(row.status)) && (isAuthor(row, desk) || canApproveBonus(desk.profile()));
}

function postForm(place: Element, section: Section, row: Row | null, desk: Desk): void {
  const city = postCity(section, row);
  const id = asText(row?.id);
  // The check of status and author concerns existing posts only; a new one needs just a writable
  // desk.
  if (!desk.writable() || (row && !mayEdit(row, desk))) return;
  desk.form(place, section, {
    key: `post|${city}|${id || "new"}`,
    title: id ? "Редактировать текст" : "Новый пост",
    fields: [
      { name: "title", label: "Название" },
      { name: "body", label: "Текст", type: "textarea" },
    ],
    initial: row ?? undefined,
    files: id ? undefined : FILES.postPhotos,
    // Photos go only with a new post and the id only with an edit, matching the form, which offers
    // no file field for an existing post.
    build: ({ fields, files }) => ({
      city: city === "all" ? "" : city,
      ...(id && { id }),
      ...fields,
      // Left out, it would take a post back that waits for its approval.
      submit: row?.status === "pending",
      ...(!id && { photos: files }),
    }),
    operation: "posts.upsert",
    path: "/api/posts",
    city,
    current: row ? row._offlineCurrent : section.value.offlineCurrent,
    entityKey: id || `posts:${city}`,
    waitsForOwn: id ? ownChange("posts.") : undefined,
  });
}

function postActions(place: Element, section: Section, row: Row, desk: Desk): void {
  const id = asText(row.id);
  const isMine = isAuthor(row, desk);
  const decides = canApproveBonus(desk.profile());
  // The id is encoded so that a slash or a question mark in it cannot change the path.
  const path = `/api/posts/${encodeURIComponent(id)}`;
  const city = postCity(section, row);
  const common = { city, current: row._offlineCurrent, entityKey: id };
  if (!desk.writable()) return;
  // Approvers are not offered a decision on their own post. Approval and rejection go to the same
  // path and differ in the status and the note.
  if (decides && !isMine && row.status === "pending") {
    desk.form(place, section, {
      ...common,
      key: `post|${city}|${id}|approve`,
      title: "Согласовать",
      build: () => ({ status: "approved", note: "" }),
      operation: "posts.approve",
      path: `${path}/decide`,
    });
    desk.form(place, section, {
      ...common,
      key: `post|${city}|${id}|reject`,
      title: "Отклонить",
      fields: [{ name: "note", label: "Причина", type: "textarea" }],
      build: ({ fields }) => ({ status: "rejected", note: fields.note }),
      operation: "posts.reject",
      path: `${path}/decide`,
    });
  }
  // Unlike editing, deletion does not look at the status: the author of an approved post is still
  // offered it.
  if (decides || isMine) {
    desk.form(place, section, {
      ...common,
      key: `post|${city}|${id}|delete`,
      title: "Удалить пост",
      build: () => ({}),
      operation: "posts.delete",
      path: `${path}/delete`,
    });
  }
}

export const postForms = listing({
  single: "post",
  before: creation(postForm),
  // Called in this order, the edit form stands above the decisions. Each function checks the
  // rights for itself, so either may add nothing.
  forms(place, section, row, desk) {
    postForm(place, section, row, desk);
    postActions(place, section, row, desk);
  },
});

const isSavedPhoto = (media: unknown): media is GalleryPhotoMedia => asRecord(media).schema === 1;

async function showPhoto(place: Element, section: Section, photo: Row, desk: Desk): Promise<void> {
  const { offlineOperations: capability } = section.value;
  // Needs both a saved photo of schema 1 and a lease in the section; otherwise the figure stays
  // empty.
  if (!isSavedPhoto(photo.offlineMedia) || !isLease(capability)) return;
  const store = await globals.galleryOfflineMedia();
  const handle = await store?.resolve(photo.offlineMedia, { capability, readPath: section.path });
  if (!handle) return;
  // The reader may have left while the photo was being resolved. The handle is then revoked at
  // once, since nothing later would release it.
  if (!desk.current() || !place.isConnected) return handle.revoke();
  const title = asText(photo.name ?? photo.filename) || "Сохранённая фотография";
  const image = Object.assign(document.createElement("img"), { src: handle.url, alt: title, loading: "lazy" });
  place.replaceChildren(image);
  // A handle revoked from elsewhere takes its image away, so no picture is left with a dead
  // address. The desk revokes the handle when it releases its own resources.
  handle.onRevoke(() => image.remove());
  desk.onRelease(handle.revoke);
}

/** Titles, and the photos that this device holds. Their review stays with the gallery's own screens. */
export const galleryForms: SectionForms = (place, section, desk) => {
  const { gallery, photos, galleries } = section.value;
  // A single gallery takes precedence over the list.
  const rows = gallery ? [asRecord(gallery)] : asRecords(galleries);
  for (const row of rows) {
    const key = `gallery:${asText(row.id)}`;
    if (desk.seen.has(key)) continue;
    desk.seen.add(key);
    const entry = addEntry(place, asText(row.title) || "Галерея");
    const strip = Object.assign(document.createElement("div"), { className: "offline-photos" });
    const kept = asRecords(photos ?? asRecord(gallery).photos).filter(({ offlineMedia }) => offlineMedia);
    // One empty figure for each kept photo, in the same order: the index below pairs them. A photo
    // that fails to load leaves its own figure empty and does not shift the others.
    strip.append(...kept.map(() => document.createElement("figure")));
    entry.append(strip);
    // After the drawing is in the page: a photo whose place has gone is let go at once.
    requestAnimationFrame(() => {
      // The photos load side by side, with none waiting for the one before, so a failure is
      // reported for that photo alone.
      kept.forEach((photo, index) => {
        const frame = strip.children[index];
        if (frame) warnOnFailure("[offline] a saved photo was not shown", () => showPhoto(frame, section, photo, desk));
      });
    });
  }
};
