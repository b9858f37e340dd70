// Finds what a person can type into, and types as a hand does: by clicks and keys, into what already stands there.
import { expect, type Page } from "@playwright/test";
import { listen } from "./ear";

interface Field {
  /** The same on every device, and after a repaint. */
  address: string;
  /** Equal for the same field of another record. */
  kind: string;
  value: string;
  /** A line without letters may be a number, too: that is seen only by what the server gets. */
  type: "number" | "time" | "clock" | "line" | "text";
  /** Leaving it saves it; others wait for their form's button. */
  savesItself: boolean;
  hasFocus: boolean;
  x: number;
  y: number;
}

/** Runs in the page. With an address, that field alone, which is brought into the middle of the window. */
function lookForFields(wanted: string): Field[] {
  const root = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.querySelector("main.screens, main");
  const untyped = "[type=checkbox], [type=radio], [type=file], [type=range], [type=color], [type=password]";
  const elsewhere = "[type=search], [inputmode=search], [data-rudate], [type=month], .rudate-edit";
  // A new record gets its saved id while somebody types in it.
  const recordMark = /^data-(key|dp-row|(?!saved-)([a-z-]+-)?id)$/;
  const found = new Map<string, HTMLInputElement>();
  for (const field of root?.querySelectorAll<HTMLInputElement>(`input:not(${untyped}, ${elsewhere}), textarea`) ?? []) {
    if (field.disabled || field.readOnly || !field.checkVisibility({ visibilityProperty: true })) continue;
    const path: string[] = [];
    for (let place: Element | null = field; place && place !== root; place = place.parentElement)
      for (const { name, value } of place.attributes)
        if (place === field ? /^(id|name|data-.+)$/.test(name) : recordMark.test(name)) path.push(`${name}=${value}`);
    const address = path.join(" ");
    if ((!wanted || address === wanted) && !found.has(address)) found.set(address, field);
  }
  return [...found].map(([address, field]) => {
    if (wanted) field.scrollIntoView({ block: "center", behavior: "instant" });
    const { left, top, width, height } = field.getBoundingClientRect();
    const names = [...field.attributes].flatMap(({ name, value }) =>
      /^(id|name|data-(field|edit|[a-z-]*field))$/.test(name) ? value : name.startsWith("data-") ? name : [],
    );
    const types = [
      ["clock", field.type === "time"],
      ["time", "time24" in field.dataset],
      ["number", field.type === "number" || ["numeric", "decimal"].includes(field.inputMode)],
      ["line", field.localName === "input" && field.type !== "tel" && !/\p{L}/u.test(field.value)],
    ] as const;
    const form = field.form?.getAttribute("id") ?? "";
    return {
      address,
      kind: `${form} ${field.localName} ${names.join(" ")}`.replace(/-\S*\d/g, "").trim(),
      value: field.value,
      type: types.find(([, fits]) => fits)?.[0] ?? "text",
      savesItself: !field.form?.querySelector("[type=submit], button:not([type])"),
      hasFocus: field === document.activeElement,
      // A browser's own time field takes the hours where they are clicked.
      x: left + (field.type === "time" ? 20 : width / 2),
      y: top + height / 2,
    };
  });
}

export function fieldsOf(page: Page, address = ""): Promise<Field[]> {
  return page.evaluate(lookForFields, address);
}

let typings = 0;

/** A little above what stands there, so that nobody is asked about it. */
function nextText({ type, value }: Field, step: number): string {
  if (type === "time") return `1${step}:${30 + step}`;
  // Some browsers ask for the half of the day, all others ignore the letter.
  if (type === "clock") return `0${step}${30 + step}a`;
  if (type === "text") return `ель${++typings}.`;
  if (type === "line") return String(11 + (++typings % 89));
  return String((Number.parseInt(value.replace(/\s/g, ""), 10) || 0) + step);
}

/** Without what the screen puts between the digits. */
export const bare = (text = "") => text.replace(/[\s:a]/g, "");

/** Once more where a late picture has moved the field away from under the pointer, as a person would. */
async function click(page: Page, address: string): Promise<Field | undefined> {
  for (let tries = 0; tries < 3; tries++) {
    const [place] = await fieldsOf(page, address);
    if (!place) return undefined;
    await page.mouse.click(place.x, place.y);
    const [clicked] = await fieldsOf(page, address);
    if (clicked?.hasFocus) return clicked;
  }
  return undefined;
}

const openDialogs = (page: Page) => page.locator("dialog[open]").count();

interface Typed {
  texts: string[];
  faults: string[];
  /** Two numbers that stand in the field as one. In a comment they may; as a number they must not reach the server. */
  joined: string[];
}

/** Three times, each in another way, and once by a slow hand: much happens between its first key and the next. */
export async function typeInto(page: Page, field: Field, meanwhile?: (page: Page) => Promise<void>): Promise<Typed> {
  const texts: string[] = [];
  const faults: string[] = [];
  const joined: string[] = [];
  const dialogs = await openDialogs(page);
  const ways = [
    { clicks: 1, leave: field.savesItself ? ["Enter"] : ["Tab"], isSlow: false },
    { clicks: 2, leave: ["Tab"], isSlow: Boolean(meanwhile) && field.savesItself && field.type === "number" },
    ...(field.savesItself ? [{ clicks: 1, leave: ["Escape", "Tab"], isSlow: false }] : []),
  ];
  // Within a browser's own time field, Tab only leads to the minutes.
  if (field.type === "clock") ways.splice(1);
  for (const [index, { clicks, leave, isSlow }] of ways.entries()) {
    const place = await click(page, field.address);
    // Enter may have put its text into a list and taken the field away.
    if (!place) break;
    // On a slow machine the field may have moved between the two.
    if (clicks > 1) await click(page, field.address);
    const typed = nextText(field, index + 1);
    const begun = isSlow ? 1 : 0;
    await page.keyboard.type(typed.slice(0, begun));
    if (isSlow) await meanwhile?.(page);
    const ear = await page.evaluateHandle(listen);
    await page.keyboard.type(typed.slice(begun));
    const again = await ear.evaluate(({ again, stop }) => {
      stop();
      return again;
    });
    if (again.length) faults.push(`says at each key: ${again.join(" | ")}`);
    if (!leave.includes("Escape")) texts.push(typed);
    const [{ value: shown } = place] = await fieldsOf(page, field.address);
    const isText = field.type === "text" || field.type === "line";
    if (!isText && bare(shown) !== bare(typed))
      faults.push(`shows «${shown}» after «${typed}» was typed ${isSlow ? "slowly " : ""}over «${place.value}»`);
    if (field.type === "line" && place.value && bare(shown) === bare(place.value) + typed) joined.push(bare(shown));
    for (const key of leave) await page.keyboard.press(key);
    if (leave.includes("Escape")) {
      // The answer to the first text may come after the second was typed, and then that to the second.
      const shows = async () => bare(((await fieldsOf(page, field.address))[0] ?? place).value);
      await expect.soft.poll(shows, `${field.address} after Escape`).toBe(bare(place.value));
    }
    if ((await openDialogs(page)) > dialogs) {
      await page.keyboard.press("Escape");
      break;
    }
  }
  return { texts, faults, joined };
}
