import type { AcademyModuleRead, AcademyProfile, LearningProfile } from "../../../contracts/academy";

export type AcademyTab = "path" | "knowledge" | "quiz" | "board";

/** What stands in the body. Each tab's own first screen is its "map". */
export type AcademyView = "map" | "module" | "lesson" | "test" | "result" | "certificate";

/**
 * What the academy holds while the page lives, so that coming back finds the same screen. A screen's own fields are
 * declared in the screen's folder, all of them optional: the record is emptied when another person's academy opens.
 *
 *   declare module "../frame/state" { interface LearnerState { quizRound?: QuizRound } }
 */
export interface LearnerState {
  tab: AcademyTab;
  view: AcademyView;
  moduleId?: string;
  /** The last module that was read. The lesson's place in it and what follows a test are taken from here. */
  moduleData?: AcademyModuleRead;
  lessonId?: string;
  profile?: AcademyProfile;
  /** Level, streak and quest. */
  lp?: LearningProfile;
}

export const FIRST_SCREEN: LearnerState = { tab: "path", view: "map" };
