/*
 * Runs the form in which an add-on product is created or changed, with its prices, city grid and
 * photo. The shared state is one `Opening`: `show` puts it in `current`, `read` pairs it with the
 * typed fields, and `submitAddonProduct` works on that pair even if another opening has replaced
 * it since. A save goes in steps: a photo left without an answer, then the fields, then a newly
 * chosen photo. Each accepted reply gives the opening a newer product, whose revision the next
 * request sends. Typing calls `paintDerived`, which works out the economy, the grid and the places
 * again from the fields.
 */
import type { AddonCatalogCity, AddonProductWrite, CatalogueProduct } from "../../contracts/addon-catalogue";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { termsBy } from "../../lib/domain/addon-catalogue";
import { arrivedSince } from "../../lib/domain/arrived";
import { UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { newClientKey } from "../../lib/net/client-key";
import { asRecord } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { readDataUrl } from "../../lib/screen/files/content";
import { bindPastedPictures, chooseInto, MEGABYTE } from "../../lib/screen/files/intake";
import { shrinkPicture } from "../../lib/screen/files/picture";
import { createForm } from "../../lib/screen/form";
import { type Fields, fieldOf, fieldsOf } from "../../lib/screen/form-fields";
import { mayDiscard } from "../../lib/screen/modal";
import { readMoney } from "../../lib/screen/money-field";
import type { Outcome } from "../../lib/screen/outcome";
import { DEFAULT_CITY } from "../../lib/settings";
import { cityGridHtml, placesHtml, readAddonCitySettings } from "./city-grid";
import { parseProduct } from "./replies";
import { addonMoney, economyOf, percentIn, readTerm, termText } from "./terms";

/** One opening of the editor. A reply or a photo that comes late belongs to its own, never to the next. */
interface Opening {
  /** A new product gets it with its first save, so that a failed photo does not create it twice. */
  product: CatalogueProduct | undefined;
  /**
   * Kept apart from `product`, which the first save fills in: by the time of the toast only this
   * still tells a creation from an edit.
   */
  isNew: boolean;
  /** Of its creation: changed after a lost reply, it must not become a second product. */
  key: string;
  /** The ids that were there when it was opened. */
  known: readonly string[];
  /** Under which name it was first sent without an answer. */
  lostName?: string;
  cities: readonly AddonCatalogCity[];
  /** The photo that waits for the save, as a data URL. */
  photo?: Promise<string | undefined>;
  /** It got no answer. The server may have it, and then a newer revision than `product`. */
  unanswered?: { path: string; body: { data_url: string; revision: number } };
  /** The one that the server has. */
  stored?: string;
}

/**
 * The body goes with the opening it was read for, so a reply that comes after the editor has moved
 * on still updates the right one.
 */
interface Submitted {
  body: AddonProductWrite;
  opening: Opening;
}

export const productPath = (id: string) => `/api/addon-products/${encodeURIComponent(id)}`;

/**
 * Runs while the person is still typing, so a sum that cannot be read counts as 0 here; refusing
 * it is left to `read`. A price typed as "500" becomes 50000 minor units.
 */
function economyHtml(fields: Fields): Html {
  const minorIn = (name: string) => {
    const sum = readMoney(fields.text(name));
    return "amount" in sum ? sum.amount * 100 : 0;
  };
  const price = minorIn("recommended_price_minor");
  // An empty, unreadable or zero price leaves nothing to work out, so a hint takes the place of
  // the figures.
  if (!price)
    return html`<p class="caption">${icon("calculator")} Укажи цену — здесь появится экономика одной продажи.</p>`;
  // Held within 0 to 100, as the text may be half typed: "150" counts as 100, "-5" as 0, and a
  // text that is no number gives NaN, which `|| 0` turns into 0.
  const commission_pct = Math.min(100, Math.max(0, percentIn(fields.text("commission_pct")) || 0));
  const { photographer, company } = economyOf({
    cost_minor: minorIn("cost_minor"),
    recommended_price_minor: price,
    commission_pct,
  });
  return html`<div><span class="caption">Фотографу</span><b class="title">${addonMoney(photographer)}</b></div>
    <div><span class="caption">После себестоимости</span><b class="title ${company < 0 && "tone-bad"}">${addonMoney(company)}</b></div>
    <p class="note">Расчёт по рекомендованной цене</p>`;
}

/**
 * `products` is a function so that the list can be asked for again after `reload`; both the search
 * for a lost creation and the conflict view depend on that.
 */
export function createEditor(host: Host, reload: () => Promise<unknown>, products: () => readonly CatalogueProduct[]) {
  const { addonProductForm: element, ...elements } = findElements({
    addonProductForm: "form",
    addonProductNewBtn: "button",
    addonEditorEyebrow: "element",
    addonEditorTitle: "element",
    addonProductPhoto: "input",
    addonProductPhotoPreview: "element",
    addonProductName: "input",
    addonProductCategory: "select",
    addonProductPlaces: "element",
    addonProductActive: "input",
    addonEconomyPreview: "element",
    addonProductCities: "element",
    addonProductSave: "button",
    addonProductHint: "element",
  });
  const save = createCommand(host, { failure: "Не удалось сохранить товар" });
  // A command of its own, as a photo has another time limit and another failure text than the
  // fields.
  const upload = createCommand(host, { failure: "Не удалось загрузить фото", limitMs: UPLOAD_LIMIT_MS });
  const isOfNetwork = () => elements.addonProductCategory.value === "instant_photo";
  let current: Opening | undefined;
  /** What the grid's fields began with. A save gives the opening a newer product, and must not retype them. */
  let gridOf: CatalogueProduct | undefined;

  // Collects the whole body before anything is sent; a field that is refused stops the save here.
  function read(fields: Fields): Submitted {
    const opening = current ?? fields.refuse("Не удалось сохранить товар");
    // City settings go along only for `instant_photo`. For a `keychain` the key is left out of the
    // body altogether, not sent empty.
    const body: AddonProductWrite = {
      name: fields.text("name", "Укажи название"),
      category: isOfNetwork() ? "instant_photo" : "keychain",
      ...termsBy((term) => readTerm(fields, term)),
      active: fields.checked("active"),
      ...(isOfNetwork() && { city_settings: readAddonCitySettings(fields, opening.cities) }),
    };
    return { body, opening };
  }

  // Sends one photo and records what became of it. Only a reply that never came keeps the photo in
  // `unanswered`, with the same path, body and revision for the repeat; a plain refusal clears it.
  // After success the opening takes the newer product and remembers the picture as `stored`; after
  // anything else the list is read again.
  async function sendPhoto(opening: Opening, photo: NonNullable<Opening["unanswered"]>): Promise<Outcome> {
    const uploaded = await upload.send(photo);
    opening.unanswered = uploaded.kind === "unanswered" ? photo : undefined;
    if (uploaded.kind === "accepted") {
      opening.product = parseProduct(asRecord(uploaded.reply.item));
      opening.stored = photo.body.data_url;
    } else void reload();
    return uploaded;
  }

  async function submitAddonProduct({ body, opening }: Submitted): Promise<Outcome> {
    if (opening.unanswered) {
      // First of all, or the card's own photo would pass for a colleague's change.
      const repeated = await sendPhoto(opening, opening.unanswered);
      // The fields are not sent while the earlier photo is unsettled, since the revision held here
      // may be out of date.
      if (repeated.kind !== "accepted") return repeated;
    }
    const { product } = opening;
    // Having a product decides between changing and creating. The creation carries the opening's
    // key, the same one on each press, while a change carries the revision it was based on.
    const saved = await (product
      ? save.send({ path: productPath(product.id), method: "PATCH", body: { ...body, revision: product.revision } })
      : save.send({ path: "/api/addon-products", body, key: opening.key }));
    // `??=` keeps the first name. Sent as "A" without an answer, then renamed to "B" and lost
    // again, the product is still looked for as "A".
    if (saved.kind === "unanswered" && !product) opening.lostName ??= body.name;
    if (saved.kind === "conflict" && !product) {
      // It has arrived as it was first sent, so the next press corrects it.
      await reload();
      opening.product = arrivedSince(opening.known, products(), opening.lostName);
    }
    // A creation that met a conflict also leaves here, but if its product was found above, the
    // next press goes out as a PATCH.
    if (saved.kind !== "accepted") return saved;
    // Stored before the photo is touched: should the upload fail, the next press changes this
    // product instead of creating another.
    opening.product = parseProduct(asRecord(saved.reply.item));
    // The category is locked once the product exists, as `show` does for one opened from the list.
    // The check keeps a late reply from locking the select of another opening.
    if (opening === current) elements.addonProductCategory.disabled = true;
    // The picture may still be being shrunk, so the save waits for it here.
    const data_url = await opening.photo;
    // Nothing to send, or the server already has this very picture, for instance because the
    // repeat at the start has just delivered it.
    if (!data_url || data_url === opening.stored) return saved;
    if (opening === current) paintText(elements.addonProductHint, "Загружаю фото…");
    // Taken from the reply to the save, as the revision the editor was opened with is behind by
    // now.
    const { id, revision } = opening.product;
    return sendPhoto(opening, { path: `${productPath(id)}/image`, body: { data_url, revision } });
  }

  const form = createForm(host, element, {
    read,
    send: submitAddonProduct,
    success: false,
    onSending: (isSending) => paintText(elements.addonProductHint, isSending ? "Сохраняю…" : ""),
    // A late reply must not close the editor, which may show another opening by then; the list and
    // the toast are still due.
    async done(_outcome, { values: { opening }, isLate }) {
      if (!isLate) show(undefined);
      await reload();
      host.toast(opening.isNew ? "Товар добавлен" : "Карточка обновлена", "success");
    },
    // The list is read again because `present` takes the other person's version from it.
    failed: ({ kind }) => kind === "conflict" && reload(),
    // Gives the conflict view what it needs: nothing if there is no product yet, "gone" if the
    // list no longer has its id, otherwise who changed it, when, and a way to show it.
    present(_failure, { values: { opening } }) {
      const { product } = opening;
      if (!product) return undefined;
      const present = products().find(({ id }) => id === product.id);
      if (!present) return "gone";
      // Taking over the listed product also takes its revision, so the next save is based on what
      // the person now sees. Their typed values are replaced by `draw`.
      const show = () => {
        opening.product = present;
        draw(present);
      };
      return { show, by: present.updated_by_name, at: present.updated_at };
    },
  });

  // Repaints what follows from the fields: the economy, the city grid and the places. It runs on
  // each input, on a change of category and at the end of `draw`.
  function paintDerived(): void {
    const fields = fieldsOf(element);
    const grid = elements.addonProductCities;
    patch(elements.addonEconomyPreview, economyHtml(fields));
    grid.hidden = !current || !isOfNetwork();
    // An empty grid has no fields to read, so it is drawn from `gridOf`; once it has children,
    // what was typed in them is carried over into the new drawing.
    const typedIn = grid.childElementCount ? fields : undefined;
    const network = termsBy((term) => fields.text(term));
    patch(
      grid,
      current && !grid.hidden ? cityGridHtml({ cities: current.cities, product: gridOf, typedIn, network }) : html``,
    );
    // The fields are gathered anew, because the patch above may just have added or removed those
    // of the grid.
    const places = current && placesHtml(fieldsOf(element), current.cities, isOfNetwork(), host.city.code());
    patch(elements.addonProductPlaces, places ?? html``);
  }

  function renderAddonProductPhoto(src: string | undefined): void {
    paint(
      elements.addonProductPhotoPreview,
      src ? html`<img src="${src}" alt="Предпросмотр товара">` : icon("image-plus"),
    );
  }

  // Fills the form from a product, or empties it for a new one. `gridOf` has to be set and the old
  // grid removed before `paintDerived`, or the previous product's city fields would be taken for
  // typed ones.
  function draw(product: CatalogueProduct | undefined): void {
    gridOf = product;
    element.reset();
    patch(elements.addonProductCities, html``);
    if (product) {
      elements.addonProductName.value = product.name;
      elements.addonProductCategory.value = product.category;
      elements.addonProductActive.checked = product.active;
      const texts = termsBy((term) => termText(term, product[term]));
      // The fields bear the names of the terms, so the term is also the key for finding its field.
      for (const [name, text] of Object.entries(texts)) fieldOf(element, name).value = text;
    } else if (host.city.code() !== DEFAULT_CITY.code) elements.addonProductCategory.value = "instant_photo";
    paintDerived();
  }

  // Opens the editor for an opening or closes it for `undefined`. `current` is set first because
  // `draw` ends in `paintDerived`, which reads it; `form.begin` comes last, when the fields have
  // their values.
  function show(opening: Opening | undefined): void {
    const product = opening?.product;
    current = opening;
    draw(product);
    elements.addonProductCategory.disabled = Boolean(product);
    paintText(elements.addonEditorEyebrow, product ? "Редактирование" : "Новая карточка");
    paint(elements.addonEditorTitle, product ? typed(product.name) : html`Добавить товар`);
    paintText(elements.addonProductSave, product ? "Сохранить изменения" : "Сохранить товар");
    elements.addonProductNewBtn.classList.toggle("btn-main", !opening);
    element.hidden = !opening;
    renderAddonProductPhoto(product?.image_url);
    form.begin();
  }

  /** A chosen photo is as much the person's as what they have typed. */
  const mayLeave = () =>
    mayDiscard(host, {
      ...form,
      isDirty: () => current !== undefined && (form.isDirty() || current.photo !== undefined),
    });

  async function openAddonProductEditor(
    cities: readonly AddonCatalogCity[],
    product?: CatalogueProduct,
  ): Promise<void> {
    // Asked before anything changes, so that declining leaves the present opening as it was.
    if (!(await mayLeave())) return;
    // Noted at opening time: a product created under a lost reply is then one whose id is not
    // among these.
    const known = products().map(({ id }) => id);
    show({ product, isNew: !product, key: newClientKey(), known, cities });
    element.scrollIntoView({ behavior: "smooth", block: "start" });
    elements.addonProductName.focus({ preventScroll: true });
  }

  // Checks the file, then stores the promise of the shrunken picture at once, so a save pressed
  // meanwhile waits for it. Files of exactly 8 MB still pass.
  async function setAddonProductPhoto(file: File | undefined): Promise<void> {
    const opening = current;
    if (!opening) return;
    if (!file || !/^image\/(jpeg|png|webp)$/i.test(file.type))
      return host.toast("Выбери фото JPG, PNG или WebP", "warn");
    if (file.size > 8 * MEGABYTE) return host.toast("Фото должно быть не больше 8 МБ", "warn");
    // If the new file cannot be processed, the earlier choice stays in force instead of being
    // lost.
    const earlier = opening.photo;
    opening.photo = shrinkPicture(file, { side: 1200, square: true })
      .then(readDataUrl)
      .catch(() => {
        host.toast("Не удалось обработать фото", "error");
        return earlier;
      });
    const { photo } = opening;
    const src = await photo;
    // Comparing promises drops a result that was overtaken: with photo A and then B chosen, A
    // finishing last is not painted over B, nor into another opening.
    if (src && current?.photo === photo) renderAddonProductPhoto(src);
  }

  function takeChosenPhoto(): Promise<void> {
    const [file] = elements.addonProductPhoto.files ?? [];
    // Emptied, so that the same file can be chosen again.
    elements.addonProductPhoto.value = "";
    return setAddonProductPhoto(file);
  }

  element.addEventListener("input", paintDerived, { signal: host.signal });
  bindActions(host, element, {
    click: {
      "addon-close": async () => (await mayLeave()) && show(undefined),
      "addon-photo": () => elements.addonProductPhoto.click(),
    },
    change: { "addon-category": paintDerived, "addon-photo-file": takeChosenPhoto },
  });
  // Pasted pictures are directed to the same file input as chosen ones.
  bindPastedPictures(host, element, { take: (pictures) => chooseInto(elements.addonProductPhoto, pictures) });
  return { openAddonProductEditor };
}
