// The views "module" and "lesson".

import type {
  AcademyLessonRead,
  AcademyModuleRead,
  AcademyProgress,
  AcademySocial,
  LessonReadResult,
} from "../../../contracts/academy";
import { waitAtMost } from "../../../lib/async";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { daysText } from "../../../lib/domain/counts";
import { globals } from "../../../lib/globals";
import { SIDE_LIMIT_MS } from "../../../lib/net/api";
import { confettiBurst } from "../../../lib/screen/motion/motion";
import type { Academy, AcademyScreen } from "../frame/screen";
import { captureLearner } from "../frame/transport";
import { academyMediaControl, type CopyAction, loadCopyStore } from "./copies";
import "./lessons.css";
import { academyLessonHtml, academyModuleHtml } from "./markup";

declare module "../frame/state" {
  interface LearnerState {
    lessonData?: AcademyLessonRead;
    /** The length of the streak that was announced last. */
    lastStreak?: number;
  }
}

export function createLessons(academy: Academy): AcademyScreen {
  const { state, host } = academy;

  function openModule(): unknown {
    const query = new URLSearchParams({ id: state.moduleId ?? "" });
    // These numbers are an extra. A failed read becomes undefined and the wait for them is
    // limited, so the module does not depend on them.
    const readSocial = academy
      .get<AcademySocial>(`/api/academy/social?module=${query.get("id")}`)
      .catch(() => undefined);
    return academy.load(
      async () => {
        const [data, social] = await Promise.all([
          academy.get<AcademyModuleRead>(`/api/academy/module?${query}`),
          waitAtMost(readSocial, SIDE_LIMIT_MS),
        ]);
        return { data, social };
      },
      ({ data, social }) => {
        state.moduleData = data;
        academy.paint(academyModuleHtml(data, social?.module), data.offlineSavedAt);
      },
    );
  }

  /** Whoever comes straight to a lesson has seen no map, and the header would call them a beginner. */
  function readStep(): void {
    academy.get<AcademyProgress>("/api/academy/progress").then(
      ({ profile }) => {
        // A profile that has arrived by another way in the meantime is kept.
        state.profile ??= profile;
        academy.refreshHeader();
      },
      (error) => console.warn("[academy] the step was not read", error),
    );
  }

  async function readLesson(): Promise<AcademyLessonRead> {
    // Not waited for: the header may fill in later than the lesson.
    if (!state.profile) readStep();
    const query = new URLSearchParams({ id: state.lessonId ?? "" });
    const data = await academy.get<AcademyLessonRead>(`/api/academy/lesson?${query}`);
    // The markup looks up the kept copies without waiting, so they have to be known before the
    // lesson is painted.
    await loadCopyStore(data.lesson);
    return data;
  }

  function paintLesson(data: AcademyLessonRead, gained?: string): void {
    // Stored before painting: the copy buttons and markRead take the lesson from here later.
    state.lessonData = data;
    academy.paint(academyLessonHtml(data.lesson, state, data.offlineSavedAt, gained), data.offlineSavedAt);
  }

  /** Whoever goes on with learning has passed the module by, and also goes on to its next lesson. One of the knowledge base has none. */
  async function addPlace(data: AcademyLessonRead): Promise<void> {
    const { moduleId } = data.lesson;
    // Nothing is read when the state already holds this lesson's module.
    if (state.tab === "knowledge" || state.moduleData?.module.id === moduleId) return;
    const isStillOpen = academy.capture();
    const query = new URLSearchParams({ id: moduleId });
    const moduleData = await academy.get<AcademyModuleRead>(`/api/academy/module?${query}`).catch(() => undefined);
    // A failed read is passed over, and the lesson stays as first painted. If the screen has
    // changed during the wait, painting would put the old lesson over the new view.
    if (!moduleData || !isStillOpen()) return;
    state.moduleData = moduleData;
    // The same lesson a second time, now that the state it is drawn from has its module.
    paintLesson(data);
  }

  function openLesson(): Promise<void> {
    return academy.load(readLesson, (data) => {
      // «Назад» leads there, and not to the module that was looked at before.
      state.moduleId = data.lesson.moduleId;
      paintLesson(data);
      // The lesson is on the screen before its module is asked for, so a slow reply does not hold
      // it back.
      void addPlace(data);
    });
  }

  /** What the reply gave is shown at once, and read again with the next map. */
  function takeResult(lessonId: string, { xpGained, streak, quest, knowledge }: LessonReadResult): void {
    // Lesson and quest are paid separately: 5 for the lesson and 10 for the quest raise 5 points
    // to 20.
    const gained = xpGained + quest.xpGained;
    if (state.profile) state.profile = { ...state.profile, points: state.profile.points + gained };
    if (state.lp) state.lp = { ...state.lp, ...knowledge, streak, quest };
    // The flags are set on the stored objects themselves, so the next painting from the state
    // shows the lesson as read. The module may not have been read yet, or may be another one; then
    // there is no row to mark.
    const row = state.moduleData?.lessons.find(({ id }) => id === lessonId);
    if (row) row.read = true;
    // The learner may have gone on to another lesson during the request, and that one must not be
    // marked.
    if (state.lessonData?.lesson.id === lessonId) state.lessonData.lesson.read = true;
    academy.refreshHeader();
  }

  function celebrate({ xpGained, streak, quest }: LessonReadResult): void {
    // A quest that is done but brought no XP with this reply is not announced again.
    const isQuestDone = quest.done && quest.xpGained > 0;
    // A single day is not announced, nor the same length twice: after 3, another 3 is silent and 4
    // is news.
    const isNewStreak = streak.current > 1 && streak.current !== state.lastStreak;
    // One toast takes the place of another, so they are said together.
    const news = [
      xpGained > 0 && `+${xpGained} XP за урок`,
      isQuestDone && `🎯 Дневной квест выполнен! +${quest.xpGained} XP`,
      isNewStreak && `🔥 Серия ${daysText(streak.current)} подряд!`,
    ].filter(Boolean);
    if (news.length) host.toast(news.join(" · "), "success");
    if (xpGained > 0) globalThis.TarkelGamificationLive?.spawnXpGain(xpGained);
    if (isQuestDone) globals.playGamifSound("check");
    const foot = document.querySelector("#academyBody [data-acad-foot]");
    confettiBurst(foot);
    if (!gamifReduceMotion()) {
      foot?.querySelector("[data-acad-lesson]")?.scrollIntoView({ behavior: "smooth", block: "center" });
    }
  }

  function gainedText({ xpGained, streak, quest }: LessonReadResult): string {
    // The quiet line also names a streak of one day, which the toast leaves out. With 5 XP, no
    // quest and one day it reads "Урок пройден · +5 XP · Серия 1 день".
    const parts = [
      "Урок пройден",
      xpGained > 0 && `+${xpGained} XP`,
      quest.done && quest.xpGained > 0 && `Квест +${quest.xpGained} XP`,
      streak.current > 0 && `Серия ${daysText(streak.current)}`,
    ];
    return parts.filter(Boolean).join(" · ");
  }

  async function markRead(lessonId: string, button: HTMLElement): Promise<void> {
    if (!academy.mayWrite()) {
      host.toast("Просмотр как фотограф — запись недоступна", "warn");
      return;
    }
    // All three are taken before the request, since the answers may differ after it. The first
    // guards the learner's state, the second the painting: a result still counts for the same
    // learner who has left the lesson.
    const [isSame, isStillOpen, isQuiet] = [captureLearner(), academy.capture(), academy.isQuiet()];
    button.toggleAttribute("disabled", true);
    let result: LessonReadResult;
    try {
      result = await academy.post<LessonReadResult>("/api/academy/lesson/read", { lessonId });
    } catch (error) {
      // With another learner the error is dropped and the button left alone.
      if (!isSame()) return;
      button.toggleAttribute("disabled", false);
      throw error;
    }
    if (!isSame()) return;
    takeResult(lessonId, result);
    // Comes after takeResult, which has set the read flag, and before celebrate, which looks for
    // the lesson's foot in the newly painted page.
    if (isStillOpen() && state.lessonData) paintLesson(state.lessonData, isQuiet ? gainedText(result) : undefined);
    if (!isQuiet) celebrate(result);
    // Must follow celebrate, which compares with the earlier length. A streak of 0 leaves the
    // stored one in place.
    state.lastStreak = result.streak.current || state.lastStreak;
    void globals.loadGamifProfile();
  }

  function moveDivider(range: HTMLElement, value: string): void {
    // The slider's value becomes a percentage for the styles: "40" sets --cut to 40%.
    range.closest<HTMLElement>("[data-acad-ba]")?.style.setProperty("--cut", `${value}%`);
  }

  // The lesson is looked up at the click, so the handlers made once here work for whichever lesson
  // is open then.
  const control = (action: CopyAction) => (key: string, button: HTMLElement) =>
    academyMediaControl(state.lessonData?.lesson, key, action, button);

  return {
    views: { module: openModule, lesson: openLesson },
    actions: {
      click: {
        "acad-read": markRead,
        "acad-zoom": (address, picture) => globals.openMediaLightbox(address, picture.dataset.acadZoomName),
        "acad-media-save": control("save"),
        "acad-media-open": control("open"),
        "acad-media-remove": control("remove"),
      },
      input: { "acad-ba-range": (_place, range) => moveDivider(range, range.value) },
    },
  };
}
