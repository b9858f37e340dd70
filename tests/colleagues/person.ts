// One of the colleagues: their hands, which press and type at a person's pace, and their notes of what they meant and what
// the screen then told them.
import type { Page } from "@playwright/test";
import { sleep, waitAtMost } from "../../lib/async";
import { ANYTHING, type Facts } from "./ledger";

export interface Note {
  who: string;
  /** By the day's clock. */
  time: string;
  action: string;
  /** What the ledger will say of it. A sum that others move meanwhile counts as it was before or after. */
  meant: Facts[];
  begun: number;
  /** Until the screen has spoken, it may still happen at any moment. */
  ended: number;
  told: "saved" | "waits" | "refused" | "nothing";
  words: string[];
  /** Its page was loaded anew before it had answered, or its last press never came. */
  isInterrupted?: true;
}

const REFUSED =
  /не удал|не сохран|не отправ|не подтверд|не выдано|не выполнен|не ответил|удалить его можно после|отклон|истекло|ошибк|нельзя|недоступ|день закрыт|не закрылась|осталась закрытой|измени(л|вш)|измен[её]н друг|уже (?!видит|сохранена на)|укажи|выбери|заполни|и повтори(те)?(?!т)|(?:^|\. )сначала |отметьте|ответь |впиши |реши заново/i;

/** A word of trouble counts before one of success: «Не сохранено». */
const WORDS = [
  ["refused", REFUSED],
  [
    "waits",
    /черновик|на устройстве|на телефоне|очеред|при связи|появится связь|после связи|ждёт отправки|ждёт подтверждения сервера|ожидает (отправки|подтверждения)|офлайн|нет связи|нет сети/i,
  ],
  [
    "saved",
    /сохран[её]н|добавлен|вн[её]сен|исправлен|измен[её]н(?!и)|удал[её]н|проведена|записан|создан|поставлен|выдано|закрыта|открыта|одобрен(?!и)|отправлен|отмечен|сдано|в работе|выполнена|отменен[оа]|принята|вернул|перемещено|: «/i,
  ],
] as const;

/** «Ольга Громова: удалён чек 950 ₽» answers nothing that this person has done. */
const OF_COLLEAGUE = /^\p{Lu}\S+ \p{Lu}\S+: (?!выбери)\p{Ll}/u;

/** What words speak of, and the actions that they can answer then. */
const SUBJECTS = [
  [/смена (закрыта|открыта)/i, /^(closes|opens)/],
  // «Твоя правка не отправлена» stands on a shift's card.
  [/^правка|правка чека/i, /^corrects/],
  [/удал[её]н/i, /^deletes/],
  // What a shift still holds may keep it from being deleted.
  [/чек/i, /check|takings|^deletes/],
  [/допродаж/i, /^(sells|deletes)/],
  [/расход/i, /expense/],
  [/выплат/i, /^pays/],
  [/(?<!не )выдано/i, /^(hands out|deletes)/],
  [/^лид/i, /lead$/],
  [/доступност/i, /^marks a day/],
  [/^заявка/i, /^asks/],
  [/задач|сдано/i, /task$/],
  [/^ответ/i, /photo$/],
  [/одобрен(?!и)/i, /^approves/],
  [/: «/, /^(notes a call|marks)/],
  [/собеседован/i, /interview/],
] as const;

const REASON = "dialog[open] .danger-action-form textarea";
const QUESTION = "#confirmDialog[open]";
const YES = `${QUESTION} #confirmOkBtn`;
/** «Чеки на 900 ₽ перейдут другому фотографу? Глеб Орлов → Лев Рбаваги» */
const HANDOVER = /другому фотографу\?[^→]*→ ([^\n]+)/;

const LATE_REFUSAL = /отклонен|не выполнен|день закрыт|не отправлен|истекло|оставить мой сбор/i;

/** As the city's clocks show it. */
export const dayTime = (now: number) => new Date(now).toLocaleTimeString("ru-RU", { timeZone: "Europe/Moscow" });

/** The same seed gives the same numbers from 0 to 1, whatever the others do. */
export function randomBy(seed: string): () => number {
  let state = [...seed].reduce((hash, letter) => Math.imul(hash ^ letter.charCodeAt(0), 16_777_619), 2_166_136_261);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const sumsIn = (text: string) =>
  [...text.matchAll(/\d[\d\u00a0\u202f ]*/g)].map(([sum]) => Number(sum.replace(/\D/g, "")));

/** «check of 142» may be meant to go. */
const names = ({ meant }: Pick<Note, "meant">, value: number | string) =>
  meant.flatMap(Object.entries).some(([fact, found]) => found === value || fact.endsWith(` of ${value}`));

const SYLLABLES = ["ба", "ве", "ги", "до", "жу", "за", "ки", "ло", "му", "не"];
const spelled = (number: number) => [...String(number)].map((digit) => SYLLABLES[Number(digit)]).join("");
const SPARE_PEOPLE = 40;
const SPARE = "Лев Р";

/** Employees who have no shift yet when the day begins. Nobody but this person names them, and each only once. */
export const sparePeople = (lastDigit: number) =>
  Array.from({ length: SPARE_PEOPLE }, (_, place) => SPARE + spelled((11 + place) * 10 + lastDigit));
export const isSpare = (name: string) => name.startsWith(SPARE);

/** Where a colleague was faster, the record is read anew before anybody is told. */
const LISTENS_MS = 9000;
/** Before a day can be closed, a dozen fields may have to be filled in. */
const LONGEST_ACTION_MS = 240_000;

/** What a press has waited for, and what lay over it. */
function reasonOf(error: string): string {
  const [, wanted] = /waiting for (.+)/.exec(error) ?? [];
  const [, cover] = /- (.+) intercepts pointer events/.exec(error) ?? [];
  return [wanted ?? error.slice(0, 80), cover].filter(Boolean).join(" under ");
}

export type Person = Awaited<ReturnType<typeof createPerson>>;

export async function createPerson(login: string, lastDigit: number, first: Page, now: () => number) {
  let random = Math.random;
  let sums = 0;
  const spares = sparePeople(lastDigit);
  let action = "";
  let note: Note | undefined;
  let isLoadedAnew = false;
  let meaning: () => Facts = () => ({});
  let place = "";
  /** By the mark that has it. */
  const lastIds = new Map<string, string>();
  /** All that came up before their eyes, whatever was loaded anew since. */
  const messages: string[] = [];
  /** What was said before they last meant something answers nothing of it. */
  let heardBefore = 0;
  /** A refusal counts once. */
  let known = { messages: 0, standing: [] as string[] };
  const isPhone = (first.viewportSize()?.width ?? 0) < 500;

  const seen = (selector: string) => me.page.locator(selector).filter({ visible: true }).first();
  const pause = (least: number, most: number) => sleep(least + random() * (most - least));

  /** At the field under their hands, and at what the screen says of colleagues. */
  async function look(): Promise<void> {
    const texts = await me.page
      .evaluate(() => {
        const told = document.querySelectorAll("[data-theirs], .workday-note, dialog[open]");
        return [Reflect.get(document.activeElement ?? {}, "value"), ...[...told].map(({ textContent }) => textContent)];
      })
      .catch(() => []);
    for (const sum of sumsIn(texts.join("\n"))) me.knows.add(sum);
  }

  /** Messages, notices, and what stands where a form or a field that saves itself tells of it. */
  async function spoken(): Promise<string[]> {
    const standing = await me.page
      .locator(
        `dialog[open] :is([data-form-problem], [role=alert], [data-tone=error]), #confirmDialog[open]${place && `, ${place}`}`,
      )
      .allInnerTexts()
      .catch(() => []);
    return [...messages, ...standing.filter(Boolean)];
  }

  /** Words that name a sum speak of whatever has that sum, and not of what was done last. */
  function isAbout(words: string, { action, meant }: Note): boolean {
    if (OF_COLLEAGUE.test(words)) return false;
    // «Выдано: 1» names a number, but no sum.
    const sums = sumsIn(words).filter((sum) => sum > 100 && me.notes.some((each) => names(each, sum)));
    const isOfSum = !sums.length || sums.some((sum) => names({ meant }, sum));
    return isOfSum && SUBJECTS.every(([subject, answered]) => !subject.test(words) || answered.test(action));
  }

  const me = {
    login,
    page: first,
    notes: [] as Note[],
    /** Each sum over which they have typed, or that they were told of. */
    knows: new Set<number>(),
    seen,
    pause,
    chance: (share: number) => random() < share,
    pick: <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)] as Item,
    /** A sum that nobody else enters on this day. */
    sum: () => (11 + sums++) * 10 + lastDigit,
    /** The same as a name. */
    name: () => `Зоя К${spelled(me.sum())}`,
    /** An employee without a shift. */
    spare(): string {
      const name = spares.shift();
      if (!name) throw new Error("nobody is left without a shift");
      return name;
    },

    async press(selector: string): Promise<void> {
      await pause(100, 500);
      const control = seen(selector);
      await look();
      const press = (limit = {}) => (isPhone ? control.tap(limit) : control.click(limit));
      // A question that has just come lies over it.
      await press({ timeout: 3000 }).catch(async () => {
        if (selector !== YES && (await seen(YES).isVisible())) await me.agree();
        await press();
      });
    },
    /** Into what already stands there. Where the cursor waits already, nobody clicks. */
    async type(selector: string, text: string | number): Promise<void> {
      await seen(selector).waitFor();
      await pause(100, 500);
      if (!(await seen(selector).evaluate((field) => field === document.activeElement))) await me.press(selector);
      await look();
      await me.page.keyboard.type(String(text), { delay: 40 + random() * 120 });
    },
    /** In place of what stands there. */
    async retype(selector: string, text: string | number): Promise<void> {
      await me.press(selector);
      await me.key("Control+a");
      await me.type(selector, text);
    },
    async key(...keys: string[]): Promise<void> {
      for (const key of keys) {
        await pause(50, 300);
        await look();
        await me.page.keyboard.press(key);
      }
    },
    async goTo(route: string): Promise<void> {
      if (!me.page.url().endsWith(`#${route}`)) await me.press(`.sidebar [data-route=${route}]`);
    },
    city: () => me.page.locator("#citySwitcherLabel").innerText(),
    valueOf: (selector: string) => me.page.locator(selector).first().inputValue(),
    /** Without a network people go on with the record that they were at. */
    isCutOff: false,
    /** What had not left the page yet is gone. */
    interrupt(): void {
      isLoadedAnew = true;
      if (note && note.ended === Number.POSITIVE_INFINITY) note.isInterrupted = true;
    },
    /** One of what is shown, and its id. */
    async any(selector: string, mark: string): Promise<{ row: string; id: string }> {
      const all = me.page.locator(`${selector}:not([${mark}=""])`).filter({ visible: true });
      // There may be nothing of the kind.
      await all.first().waitFor({ timeout: 5000 });
      const ids = await all.evaluateAll((found, name) => found.map((one) => one.getAttribute(name) ?? ""), mark);
      const known = lastIds.get(mark);
      const id = me.isCutOff && known && ids.includes(known) ? known : me.pick(ids);
      lastIds.set(mark, id);
      return { row: `${selector}[${mark}="${id}"]`, id };
    },
    /** The browser draws the open list, and no test can press in there. */
    async select(selector: string, value: string): Promise<void> {
      await pause(300, 900);
      await seen(selector).selectOption(value);
    },
    /** By the keys, as a list takes them. */
    async choose(selector: string): Promise<void> {
      const options = await seen(selector)
        .locator("option:not([value=''])")
        .evaluateAll((all) => all.length);
      await seen(selector).focus();
      for (let steps = 1 + Math.floor(random() * options); steps > 0; steps--)
        await me.page.keyboard.press("ArrowDown");
    },
    /** Yes, unless the question is about a slip: whose card it makes this, nobody has meant. */
    async agree(): Promise<void> {
      const [, handedTo] = HANDOVER.exec(await seen(QUESTION).innerText()) ?? [];
      if (handedTo && !me.notes.some((each) => names(each, handedTo))) await me.key("Escape");
      else await me.press(YES);
    },
    /** Agrees to what the press has led to, if it is a question, and gives a reason where one is asked for. */
    async answer(): Promise<void> {
      await seen(`${REASON}, ${YES}`)
        .waitFor({ timeout: 1500 })
        .catch(() => {});
      if (await seen(YES).isVisible()) await me.agree();
      if (!(await seen(REASON).isVisible())) return;
      await me.type(REASON, "Ошиблись в сумме");
      await me.press("dialog[open] .danger-action-form [type=submit]");
    },
    /** What waited may be refused, or asked about, while the person already does something else. */
    async hearRefusal(): Promise<void> {
      const standing = await me.page.locator("dialog[open], .workday-note").allInnerTexts();
      const fresh = [...messages.slice(known.messages), ...standing.filter((words) => !known.standing.includes(words))];
      known = { messages: messages.length, standing };
      const last = me.notes.at(-1);
      const isAnswered = (words: string) => last?.words.includes(words) && isAbout(words, last);
      for (const words of fresh.filter((each) => LATE_REFUSAL.test(each) && !isAnswered(each))) {
        const refused = me.notes.findLast((each) => each.told === "waits" && isAbout(words, each));
        if (refused) refused.told = "refused";
      }
    },
    /** Puts away what still lies open. */
    async clear(): Promise<void> {
      await me.hearRefusal();
      for (let tries = 0; tries < 6 && (await seen("dialog[open]").isVisible()); tries++) {
        // What was typed may only now have led to a question, and so may the Escape.
        if (await seen(YES).isVisible()) await me.agree();
        // One that still stands after its answer was refused.
        else if (!tries && (await seen(REASON).isVisible())) await me.answer();
        else await me.key("Escape");
      }
    },

    /** Noted before the press or the key that does it. */
    means(facts: () => Facts, toldAt = ""): void {
      [meaning, place, heardBefore] = [facts, toldAt, messages.length];
      note = {
        who: login,
        time: dayTime(now()),
        action,
        meant: [facts()],
        begun: Date.now(),
        ended: Number.POSITIVE_INFINITY,
        told: "nothing",
        words: [],
      };
      me.notes.push(note);
      if (!isLoadedAnew) return;
      // The letters went to two pages: the first may have kept some, and nothing that the second one says is an answer.
      note.isInterrupted = true;
      note.meant = note.meant.map((each) => Object.fromEntries(Object.keys(each).map((fact) => [fact, ANYTHING])));
      note = undefined;
    },

    /** What was meant a moment ago was a slip: of it, nothing may be found. */
    takeBack(count = 1): void {
      me.notes.splice(me.notes.length - count);
      note = undefined;
    },

    /** Once nothing is on its way any more, what waited counts as saved, unless it is listed as not sent or a card asks about it. */
    async isSettled(): Promise<boolean> {
      const chip = seen("#pwaSyncChip");
      const text = (await chip.isVisible()) ? await chip.innerText().catch(() => "") : "";
      // A card's draft is in no queue: it goes out, or asks, once the day has been read.
      const day = seen("#saveState");
      const state = (await day.isVisible()) ? await day.innerText().catch(() => "") : "";
      if (/очеред|Синхронизация/.test(text) || /Черновик|Загрузка|Сохраня/.test(state)) return false;
      await me.hearRefusal();
      const asked = await me.page.locator(".workday-note").allInnerTexts();
      const unsent = [...asked, ...(/Не отправлено|Ошибок/.test(text) ? await me.unsent() : [])];
      for (const each of me.notes.filter(({ told }) => told === "waits"))
        each.told = unsent.some((words) => isAbout(words, each)) ? "refused" : "saved";
      return true;
    },
    /** The press that opens the list sends all of it once more. */
    async unsent(): Promise<string[]> {
      const cards = me.page.locator("#deviceQueue .queue-card:not(.is-confirmed)");
      // By now it may have gone out.
      await me.press("#pwaSyncChip").catch(() => {});
      await cards
        .first()
        .waitFor({ timeout: 10_000 })
        .catch(() => {});
      return cards.allInnerTexts();
    },

    /** The dice begin anew with each action, so that a slow one does not change those after it. Answers how it went. */
    async act(name: string, seed: string, doIt: () => Promise<void>): Promise<string> {
      [random, action, note, place, isLoadedAnew] = [randomBy(seed), name, undefined, "", false];
      const ended = doIt().then(
        () => "",
        (error) => `gave up (${reasonOf(String(error))}) `,
      );
      const failure = (await waitAtMost(ended, LONGEST_ACTION_MS)) ?? "hung ";
      if (!note) return failure || "done";
      const heard: Note = note;
      if (failure) heard.isInterrupted = true;
      await me.hear(heard);
      const words = heard.told === "saved" ? "" : ` («${heard.words.join("» «")}»)`;
      return `${failure}${JSON.stringify(heard.meant[0])} → ${heard.told}${words}`;
    },

    /** Where an action has several parts, each is answered before the next. */
    async listen(): Promise<void> {
      if (note) await me.hear(note);
    },

    async hear(heard: Note): Promise<void> {
      const end = Date.now() + LISTENS_MS;
      // Over a slow network, the same words of success come first for what was done before.
      const last = me.notes.at(-2);
      const unanswered = Number(last?.action === heard.action && last.told === "nothing");
      await sleep(400);
      while (Date.now() < end) {
        heard.words = (await spoken()).slice(heardBefore);
        const text = heard.words
          .filter((each) => isAbout(each, heard))
          .filter((each, place) => place >= unanswered || REFUSED.test(each))
          .join(" · ");
        heard.told = WORDS.find(([, pattern]) => pattern.test(text))?.[0] ?? "nothing";
        if (heard.told === "saved" || heard.told === "refused" || (heard.told === "waits" && me.isCutOff)) break;
        // Over a slow network, a question comes late.
        if (await seen(YES).isVisible()) await me.agree().catch(() => {});
        await sleep(200);
      }
      heard.meant.push(meaning());
      if (heard.told === "saved") heard.ended = Date.now();
    },
  };
  // In whichever tab.
  await first.context().exposeBinding("hearMessage", (_source, message) => messages.push(message));
  return me;
}
