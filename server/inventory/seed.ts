/*
 * Builds the inventory that a city starts with: its rows, three finished stock-takes, perhaps one
 * of the running month, and old marks. seedInventory makes the items first, because the lines of
 * every revision are snapshots of them, and hands one id counter through all steps, so the order
 * of the calls decides which id an entity gets. Random draws come from generators made from a text
 * key, one for the stock and one for each revision. seedUnits works apart from this and computes
 * its ids from a range of its own. A city without points gets neither stock nor units.
 */
import type { EquipmentKind, StockCategory } from "../../contracts/inventory";
import { addMonthsIso } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { DAY_MS } from "../../lib/durations";
import type { City } from "../ground/world";
import { type Random, randomFor } from "../seed/random";
import { countsOf, lossesOf, snapshotOf } from "./lines";
import type { Inventory, Item, Line, OldMark, Revision, Unit } from "./records";

/**
 * The price is in main units before the city's money scale is applied, and null means that none is
 * known. `more` overrides the defaults that seedItems fills in.
 */
type Row = [name: string, category: StockCategory, qty: number, price: number | null, more?: Partial<Item>];

/**
 * A model of the team that is not listed here gets a row without a price.
 */
const CAMERA_PRICES: Readonly<Record<string, number>> = {
  "Sony A58": 16_000,
  "Sony A57": 12_000,
  "Sony A6000": 31_000,
  "Sony A65": 18_000,
  "Canon 650D": 14_500,
  "Canon 700D": 17_000,
  "Nikon D5100": 13_000,
};

/**
 * The stock tests rely on some of these values, such as 14 pieces of NP-FM500H at 1200.
 */
const EVERYWHERE: readonly Row[] = [
  ["Sony 18-135", "lens", 2, 14_000],
  ["Sony 50 mm F1.8", "lens", 3, 9500.5],
  ["Минольта 35-70", "lens", 1, null, { aliases: ["Minolta 35-70"] }],
  ["Повербанк 20 000 мАч", "power", 6, 1900],
  ["Аккумулятор NP-FM500H", "battery", 14, 1200, { aliases: ["батарея"] }],
  ["Аккумулятор NP-FW50", "battery", 3, 1100],
  ["Переходник USB-C", "accessory", 5, 450],
  ["Карта памяти 64 ГБ", "accessory", 9, 1350],
  ["Кольцевая лампа", "light", 2, 3200],
  ["Сумка для камеры", "other", 4, null],
];

/** One of everything that a manager meets on the shelf. */
const HOME_ONLY: readonly Row[] = [
  ["Canon 1100D", "camera", 3, 9000, { comment: "Серийники не переписаны" }],
  ["Sony A65 + 18-55 mm", "camera", 1, 26_000, { serial: "5120877" }],
  ["Карта памяти 32 ГБ", "accessory", 0, 700],
  ["Вспышка Godox", "light", 3, 5400, { status: "repair", repairQty: 2, repairNote: "Мастерская у вокзала" }],
  ["Штатив", "other", 1, 2600, { status: "broken", comment: "Не держит голову" }],
  ["Зарядка для NP-FW50", "power", 2, null, { status: "reserve" }],
  // With these the list has a second page.
  ["Принтер для моментальных фото", "other", 2, 11_900],
  ["Бумага для принтера, 108 листов", "other", 7, 2400],
  ["Картридж для принтера", "other", 5, 1750],
  ["Рамка 10×15", "other", 38, 120],
  ["Брелок с фото, заготовка", "other", 64, 45],
  ["Стойка для образцов", "other", 2, 3100],
  ["Складной стол", "other", 2, 2900],
  ["Зонт от дождя", "accessory", 4, 800],
  ["Чехол от дождя", "accessory", 6, 650],
  ["Ремень для камеры", "accessory", 9, 900],
  ["Кардридер", "accessory", 3, 1100],
  ["Удлинитель 5 м", "power", 3, 750],
];

/** Name, kind, cost and the holder's place in the team. */
const UNITS: readonly [string, EquipmentKind, number, number?][] = [
  ["Sony A7", "camera", 62_000, 0],
  ["Sony 50 mm F1.4", "lens", 21_000, 0],
  ["Canon EOS M50", "camera", 38_000, 2],
  ["Вспышка Yongnuo", "flash", 5200],
  ["Sony A77", "camera", 0],
];

/** Above the ids that a city's rows, revisions and lines take. */
const FIRST_UNIT = 900;
/**
 * A place as in `seed.index`, where 0 is the home city, and not a city id. The same holds for the
 * next constant.
 */
const CITY_WITHOUT_UNITS = 3;
const CLOSED_CITY = 2;
/** By the city's place: how its stock-take of the running month stands. */
const THIS_MONTH: readonly ("none" | "half" | "done" | "old mark")[] = ["none", "half", "done", "old mark", "none"];
/**
 * In June these are March, April and May; the old mark goes to the month before them, February.
 */
const FINISHED_MONTHS = 3;

/** Who counts, by the city's place. */
const COUNTERS = ["Ольга Громова", "Оксана Селезнёва", "Роман Юрьев", "Инна Ракитина", "Айгуль Сарсенова"];

function seedItems({ id: cityId, seed }: City, nextId: () => number, random: Random): Item[] {
  const isHome = seed.index === 0;
  const perModel = new Map<string, number>();
  // Counts the cameras by model over the whole team, so a model that three people use becomes
  // three rows of one piece each.
  for (const { camera } of seed.team) perModel.set(camera, (perModel.get(camera) ?? 0) + 1);
  const bodies = [...perModel].flatMap(([model, count]) =>
    Array.from({ length: count }, (_unused, place): Row => {
      const serial = `${cityId}${random.between(100_000, 999_999)}`;
      // The third body of a model is in repair; a model with fewer than three has none there.
      const isInRepair = place === 2;
      return [
        model,
        "camera",
        1,
        CAMERA_PRICES[model] ?? null,
        isInRepair ? { serial, status: "repair", repairQty: 1, repairNote: "Сервисный центр" } : { serial },
      ];
    }),
  );
  // The team's bodies come first, and ids follow this order, so a row put in the middle shifts the
  // ids of all that come after it. The copied serial further down also counts on the first two
  // places.
  const rows = [...bodies, ...EVERYWHERE, ...(isHome ? HOME_ONLY : [])];
  const items = rows.map(([name, category, qty, price, more]): Item => {
    // The tenth of the month two months back: for a day in June this is 10 April, read as midnight
    // UTC.
    const known = {
      priceSource: "Прайс закупки",
      pricedAt: Date.parse(`${addMonthsIso(seed.today.slice(0, 7), -2)}-10`),
    };
    // `more` is spread last so that it wins over the defaults. The null price is kept apart
    // because null times a number would give 0, a price instead of a missing one.
    return {
      id: String(nextId()),
      name,
      category,
      qty,
      status: "working",
      comment: "",
      repairQty: 0,
      repairNote: "",
      price: price === null ? null : price * seed.moneyScale,
      ...(price === null ? { priceSource: "", pricedAt: 0 } : known),
      serial: "",
      aliases: [],
      files: [],
      ...more,
    };
  });
  const [first, second] = items;
  // Somebody copied the number from the wrong body.
  if (isHome && first && second) second.serial = first.serial;
  return items;
}

/**
 * Ids are city times 1000 plus 900 plus the place, so city 7 has 7900 to 7904. They do not touch
 * the counter of seedInventory, whose ids have to stay below 900 within the city's thousand.
 */
export function seedUnits({ id: cityId, seed }: City): Unit[] {
  if (seed.index === CITY_WITHOUT_UNITS || !seed.points.length) return [];
  return UNITS.map(([name, kind, cost, holder], place) => {
    // Compared with undefined because 0 is a valid place in the team. A place beyond the team's
    // end gives an empty id, and the unit then lies in stock.
    const employeeId = holder === undefined ? "" : (seed.team[holder]?.id ?? "");
    const isInRepair = place === UNITS.length - 1;
    return {
      id: String(Number(cityId) * 1000 + FIRST_UNIT + place),
      name,
      kind,
      serial: `U${cityId}-${4100 + place * 37}`,
      cost: cost * seed.moneyScale,
      note: isInRepair ? "Залипает затвор" : "",
      status: employeeId ? "issued" : isInRepair ? "repair" : "in_stock",
      employeeId,
      revision: 1,
    };
  });
}

/**
 * A short line lacks one piece: 14 expected gives 13 and "diff", 1 expected gives 0 and "missing".
 * A line that expects 0 is "ok" and takes no random draw, since the first condition already fails.
 */
function marked(line: Line, random: Random, by: string, at: string): Line {
  const isShort = line.expected > 0 && random.chance(0.08);
  const actual = isShort ? line.expected - 1 : line.expected;
  const verdict = !isShort ? "ok" : actual ? "diff" : "missing";
  const comment = isShort ? "Не вернули с точки" : "";
  return { ...line, actual, verdict, comment, checkedBy: by, checkedAt: at };
}

function seedRevision(
  { seed }: City,
  month: string,
  items: readonly Item[],
  nextId: () => number,
  state: "half" | "done",
): Revision {
  // A generator of its own for each city and month, so that a change to one revision does not
  // shift the draws of another.
  const random = randomFor(`${seed.index} ${month} stock-take`);
  const by = COUNTERS[seed.index % COUNTERS.length] ?? "";
  // A running one was begun some days ago, where the month is old enough.
  const begun = addDaysIso(seed.today, -3);
  // A full date sorts after its own month as text, so this holds only if three days ago was last
  // month. On 2 June a running revision starts today; on 15 June it starts on the 12th at 08:40.
  // Older months take the 27th, except that a month which contains `begun` takes that day.
  const isOfToday = month === seed.today.slice(0, 7) && begun < month;
  const past = month === begun.slice(0, 7) ? `${begun} 08:40:00` : `${month}-27 07:10:00`;
  const at = isOfToday ? `${seed.today} ${seed.time}:00` : past;
  const id = nextId();
  const lines = items.map((item, place) => {
    const line = snapshotOf(item, nextId());
    // With 5 items the places 0, 1 and 2 are marked, since 2 is below 2.5. Unmarked lines still
    // use up an id.
    const isMarked = state === "done" || place < items.length / 2;
    return isMarked ? marked(line, random, by, at) : line;
  });
  // Every month something is lost, so that every report has something to show.
  const lost = lines.find(({ category }) => category === "battery");
  // Has to run before the counts and losses below are taken from the lines, or they would miss
  // this piece.
  if (lost && state === "done")
    Object.assign(lost, { actual: lost.expected - 1, verdict: "diff", comment: "Потеряли на точке" });
  // The version is one above the number of checked lines: 20 checked give 21. A finished revision
  // ends at the same moment as it starts.
  return {
    id,
    month,
    lines,
    version: countsOf(lines).checked + 1,
    startedBy: by,
    startedAt: at,
    ...(state === "done" && { finished: { by, at, lossesMinor: lossesOf(lines) } }),
  };
}

/** One counter gives all ids, since rows, revisions and lines name the entities of queued commands. */
export function seedInventory(city: City): Inventory {
  const { seed } = city;
  if (!seed.points.length) return { items: [], revisions: [], oldMarks: [], photos: [], isClosed: false };
  // Raised before use, so the first id in city 7 is 7001.
  let lastId = Number(city.id) * 1000;
  const nextId = () => ++lastId;
  const items = seedItems(city, nextId, randomFor(`${city.code} stock`));
  const month = seed.today.slice(0, 7);
  // A city beyond the end of the table has no stock-take this month.
  const running = THIS_MONTH[seed.index] ?? "none";
  const finished = Array.from({ length: FINISHED_MONTHS }, (_unused, place) =>
    addMonthsIso(month, place - FINISHED_MONTHS),
  );
  const revisions = finished.map((past) => seedRevision(city, past, items, nextId, "done"));
  // Pushed after the past months, so the list runs from the oldest to the running month.
  if (running === "half" || running === "done") revisions.push(seedRevision(city, month, items, nextId, running));
  const by = COUNTERS[seed.index % COUNTERS.length] ?? "";
  const oldMark = (past: string, day: string): OldMark => ({ month: past, by, at: `${day} 07:00:00` });
  const before = addMonthsIso(month, -FINISHED_MONTHS - 1);
  // Only the closed city also gets `toggled`, dated one day before the world started.
  return {
    items,
    revisions,
    oldMarks: [oldMark(before, `${before}-26`), ...(running === "old mark" ? [oldMark(month, seed.today)] : [])],
    photos: [],
    isClosed: seed.index === CLOSED_CITY,
    ...(seed.index === CLOSED_CITY && { toggled: { by: "Виктор Лерант", at: city.world.startedAt - DAY_MS } }),
  };
}
