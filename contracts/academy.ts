/**
 * What travels under /api/academy/. No read holds a right answer, and a learner's read no explanation either.
 * A read that refuses, such as that of a locked module, is answered 200 with `ok` false and an `error` in Russian.
 */
import type { OfflineCapabilityLease } from "./offline-operations";
import type { LessonMediaManifest } from "./stored-files";

/** Of the learner's own reads, except quiz and progress, and never of one with `as`. */
interface Leased {
  offlineOperations?: OfflineCapabilityLease;
  /** Set by the client on a saved copy, in milliseconds. */
  offlineSavedAt?: number;
}

export interface AcademyProfile {
  /** The learning step, 1 to 5. */
  rank: number;
  rankTitle: string;
  /** All XP ever earned here; the hall of fame shows the same sum. */
  points: number;
  badges: string[];
}

/** `scope` is the code that the module had when it was finished. */
export interface CertificateLink {
  scope: string;
  title: string;
}

export interface AcademyModuleSummary {
  id: string;
  title: string;
  /** A key of `MODULE_KINDS`. */
  kind: string;
  /** The step from which the module is open; null for everybody. */
  rank: number | null;
  done: boolean;
  lessons: number;
  tests: number;
  testsPassed: number;
}

/** GET /api/academy/overview */
export interface AcademyOverview extends Leased {
  ok: true;
  profile: AcademyProfile;
  /** In the order of the path. */
  modules: AcademyModuleSummary[];
  certificates: CertificateLink[];
}

/** GET /api/academy/progress: after a queued submission was confirmed. */
export interface AcademyProgress {
  ok: true;
  profile: AcademyProfile;
}

export interface LearningStreak {
  /** Days in a row, by the city's calendar. */
  current: number;
  longest: number;
  /** How many missed days it still forgives. */
  freezes: number;
}

export interface DailyQuest {
  /** New lessons. */
  target: number;
  progress: number;
  done: boolean;
  rewardXp: number;
}

/** The header's chip. */
export interface KnowledgeLevel {
  level: number;
  levelTitle: string;
  levelEmoji: string;
  xp: number;
}

/** GET /api/academy/learning-profile */
export interface LearningProfile extends KnowledgeLevel, Omit<Leased, "offlineOperations"> {
  ok: true;
  streak: LearningStreak;
  quest: DailyQuest;
  /** Of the first module that is open and not done. Absent where its tests alone are left. */
  continueLesson?: { lessonId: string; title: string };
}

/** GET /api/academy/social, with `?module=` also that module's figures. They are the whole network's. */
export interface AcademySocial {
  ok: true;
  totalLearners: number;
  module?: { started: number; completed: number };
}

export interface AcademyLessonRow {
  id: string;
  title: string;
  read: boolean;
  /** An earlier lesson is unread. The server opens the lesson all the same. */
  locked: boolean;
}

export interface AcademyTestRow {
  id: string;
  title: string;
  passed: boolean;
  /** A lesson of the module is unread. The server refuses the test until then, unless it was passed before. */
  locked: boolean;
  bestPercent: number;
  passPercent: number;
}

/** GET /api/academy/module?id= */
export interface AcademyModuleRead extends Leased {
  ok: true;
  module: { id: string; title: string; kind: string };
  lessons: AcademyLessonRow[];
  tests: AcademyTestRow[];
}

/** As the editor's author typed it; unknown types are shown as nothing. */
export interface LessonMediaItem {
  /** "video", "image", "photo", "beforeAfter", "ba", "pdf", "checklist", "file" or "link". */
  type: string;
  url?: string;
  src?: string;
  title?: string;
  before?: string;
  after?: string;
  /** An outside file that the device may keep. The server adds the `url` once size, type and hash are in order. */
  offline?: { url?: string; mime?: string; bytes?: number; sha256?: string };
}

export interface AcademyLesson {
  id: string;
  moduleId: string;
  title: string;
  /** Plain text with the light markup of lessons. */
  body: string;
  read: boolean;
  media: LessonMediaItem[];
  /** Those of `media` that are on other sites. They stay in a saved copy. */
  externalMedia: { url: string; title: string; type: string }[];
  /** Set by the client on a saved copy that had media. */
  offlineMediaUnavailable?: boolean;
  /** Both are absent from a read with `as`, and where there is no such file. */
  mediaOffline?: LessonMediaManifest;
  mediaExternalOffline?: LessonMediaManifest;
}

/** GET /api/academy/lesson?id= */
export interface AcademyLessonRead extends Leased {
  ok: true;
  lesson: AcademyLesson;
}

/** POST /api/academy/lesson/read with `lessonId` */
export interface LessonReadResult {
  ok: true;
  /** 0 for a repeat. */
  xpGained: number;
  streak: LearningStreak;
  /** `xpGained` is above 0 only on the read that completes the quest. */
  quest: DailyQuest & { xpGained: number };
  knowledge: KnowledgeLevel;
}

export interface AcademyQuestion {
  id: string;
  qtype: "single" | "multi";
  text: string;
  options: string[];
}

/** What a queued submission stands on. `testVersion` counts the edits of the test and its questions. */
export interface AcademyTestBaseline {
  testId: string;
  testVersion: number;
}

/** GET /api/academy/test?id= */
export interface AcademyTestRead extends Leased {
  ok: true;
  test: {
    id: string;
    moduleId: string;
    title: string;
    /** From 85 up it is an exam. */
    passPercent: number;
    pointsAward: number;
  };
  questions: AcademyQuestion[];
  offlineCurrent: AcademyTestBaseline;
}

export interface QuestionReview {
  qid: string;
  ok: boolean;
  correct: number[];
  explanation: string;
}

export interface AcademyTestResult {
  ok: true;
  scorePercent: number;
  passed: boolean;
  perQuestion: QuestionReview[];
  /** Issued by this submission. */
  certificates: CertificateLink[];
  /** 0 unless the test is passed for the first time. */
  xpGained: number;
  rankUp: boolean;
  newRank?: number;
  newBadges: string[];
  profile: AcademyProfile;
  knowledge: KnowledgeLevel;
}

/** GET /api/academy/knowledge?q= */
export interface AcademyKnowledgeRead {
  ok: true;
  query: string;
  results: { lessonId: string; moduleTitle: string; title: string; snippet: string }[];
  offlineSavedAt?: number;
}

/** GET /api/academy/quiz. Without a question when no open module has any. */
export interface AcademyQuizRead {
  ok: true;
  question?: AcademyQuestion;
}

/** POST /api/academy/quiz/answer with `qid` and `answer`, an index or a list of them */
export interface QuizAnswerResult {
  ok: true;
  correct: number[];
  isCorrect: boolean;
  explanation: string;
}

interface Standing {
  place: number;
  name: string;
  isMe: boolean;
}

export interface LeagueRow extends Standing {
  awards: number;
  weeklyXp: number;
}

/** GET /api/academy/league: the city's week since Monday. */
export interface AcademyLeagueRead {
  ok: true;
  leaders: LeagueRow[];
  me?: LeagueRow;
  /** 0 on Sunday. */
  daysLeft: number;
  offlineSavedAt?: number;
}

export interface FameRow extends Standing {
  rankTitle: string;
  testsPassed: number;
  points: number;
}

/** GET /api/academy/leaderboard: the city's hall of fame. */
export interface AcademyLeaderboardRead {
  ok: true;
  leaders: FameRow[];
  me?: FameRow;
  offlineSavedAt?: number;
}

/** GET /api/academy/certificate?scope= */
export interface AcademyCertificateRead extends Leased {
  ok: true;
  /** `issued_at` is a calendar date of the learner's city. */
  certificate: (CertificateLink & { issued_at: string }) | null;
  eligible: boolean;
}

/** The catalogue as the editor has it: flat lists, in the order in which they are shown. Ids are unique in each. */
export interface AcademyCatalogue {
  ok: true;
  modules: CatalogueModule[];
  lessons: CatalogueLesson[];
  tests: CatalogueTest[];
  questions: CatalogueQuestion[];
  /** Its city is "global". */
  offlineOperations: OfflineCapabilityLease;
  /** To be sent back unchanged as `current`. Nobody's studying moves it. */
  offlineCurrent: CatalogueVersion;
  offlineImport: { available: boolean; current: CatalogueVersion };
  offlineSavedAt?: number;
}

/** 64 hexadecimal digits each. */
export interface CatalogueVersion {
  contentHash: string;
  dependentStateHash: string;
}

export interface CatalogueModule {
  id: string;
  code: string;
  title: string;
  kind: string;
  rank: number | null;
  ord: number;
  badge_code: string | null;
  role_code: string | null;
  /** Counts. */
  lessons: number;
  tests: number;
}

export interface CatalogueLesson {
  id: string;
  moduleId: string;
  ord: number;
  title: string;
  body: string;
  media: LessonMediaItem[];
}

export interface CatalogueTest {
  id: string;
  moduleId: string;
  code: string;
  title: string;
  rank: number | null;
  pointsAward: number;
  passPercent: number;
  ord: number;
}

export interface CatalogueQuestion extends AcademyQuestion {
  testId: string;
  explanation: string;
  ord: number;
}

/** Beside the receipt. */
export interface AcademyAdminReply {
  ok: true;
  id?: string;
}

export interface AcademyImportReply {
  ok: true;
  modules: number;
  lessons: number;
  tests: number;
}

export interface TeamLearner {
  employeeId?: string;
  name: string;
  /** Its title. */
  city: string;
  cityCode: string;
  streak: number;
  lessonsRead: number;
  testsPassed: number;
  modulesDone: number;
  /** "YYYY-MM-DD", or empty for somebody who never studied. */
  lastActivity: string;
}

/** GET /api/academy/team: the active employees of the caller's cities. */
export interface AcademyTeamReport {
  ok: true;
  totals: { lessons: number; tests: number; modules: number };
  team: TeamLearner[];
}
