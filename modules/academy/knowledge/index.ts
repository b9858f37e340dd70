// The tabs "knowledge", "quiz" and "board", and the view "certificate".
import type {
  AcademyCertificateRead,
  AcademyKnowledgeRead,
  AcademyLeaderboardRead,
  AcademyLeagueRead,
} from "../../../contracts/academy";
import type { StillCurrent } from "../../../contracts/globals/shell";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { errorMessage } from "../../../lib/parse";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { offlineNoticeHtml } from "../frame/notice";
import type { Academy, AcademyScreen } from "../frame/screen";
import { boardHtml } from "./board";
import { certificateHtml } from "./certificate";
import "./knowledge.css";
import { createQuiz } from "./quiz";
import { resultsHtml, searchErrorHtml, searchFieldHtml } from "./search";

declare module "../frame/state" {
  interface LearnerState {
    /** What is searched for in the knowledge base. */
    query?: string;
  }
}

const TYPING_PAUSE_MS = 280;

export function createKnowledge(academy: Academy): AcademyScreen {
  const { state, host } = academy;
  const quiz = createQuiz(academy);
  let typing: ReturnType<typeof setTimeout> | undefined;
  /** The certificate that was asked for last, and whether it still stands in the body. */
  let certificate = { scope: "", isShown: (() => false) as StillCurrent };

  /** Only the list is replaced, so the field keeps its caret and whatever is typed meanwhile. */
  async function search(): Promise<void> {
    const isCurrent = academy.begin();
    academy.paint(searchFieldHtml(state.query));
    const list = document.getElementById("academyFound");
    patch(list, skeletonHtml(3));
    try {
      // The whole list has the map's own address, so that the map's saved copy shows it without a network.
      const query = state.query?.trim() ? `?${new URLSearchParams({ q: state.query })}` : "";
      const found = await academy.get<AcademyKnowledgeRead>(`/api/academy/knowledge${query}`);
      if (isCurrent()) patch(list, html`${offlineNoticeHtml(found.offlineSavedAt)}${resultsHtml(found)}`);
    } catch (error) {
      if (isCurrent()) patch(list, searchErrorHtml(errorMessage(error, "Ошибка")));
    }
  }

  function searchSoon(query: string): void {
    state.query = query;
    clearTimeout(typing);
    const isStillOpen = academy.capture();
    typing = setTimeout(() => isStillOpen() && search(), TYPING_PAUSE_MS);
  }

  function openBoard(): Promise<void> {
    return academy.load(
      () =>
        Promise.all([
          academy.get<AcademyLeaderboardRead>("/api/academy/leaderboard"),
          academy.get<AcademyLeagueRead>("/api/academy/league").catch(() => undefined),
        ]),
      ([fame, league]) => academy.paint(boardHtml(fame, league), fame.offlineSavedAt ?? league?.offlineSavedAt),
    );
  }

  const readCertificate = (scope: string) =>
    academy.get<AcademyCertificateRead>(`/api/academy/certificate?${new URLSearchParams({ scope })}`);

  function paintCertificate(read: AcademyCertificateRead): void {
    academy.paint(certificateHtml(read), read.offlineSavedAt);
    certificate.isShown = academy.capture();
  }

  /** What is open stays until the answer is there. */
  async function openCertificate(scope: string): Promise<void> {
    const isStillOpen = academy.capture();
    certificate = { scope, isShown: () => false };
    const own = certificate;
    const isWanted = () => isStillOpen() && own === certificate;
    try {
      const read = await readCertificate(scope);
      if (!isWanted()) return;
      academy.open("certificate");
      paintCertificate(read);
    } catch (error) {
      if (isWanted()) throw error;
    }
  }

  /** The test that has just been accepted may have been the last thing missing. */
  async function renewCertificate(): Promise<void> {
    const { scope, isShown } = certificate;
    if (!isShown()) return;
    try {
      const read = await readCertificate(scope);
      if (isShown()) paintCertificate(read);
    } catch (error) {
      if (isShown()) host.toast(errorMessage(error, "Ошибка"), "error");
    }
  }

  return {
    views: { knowledge: search, board: openBoard, quiz: quiz.open },
    actions: {
      click: { "acad-certificate": openCertificate, ...quiz.clicks },
      input: { "acad-search": (_value, field) => searchSoon(field.value) },
    },
    testConfirmed: renewCertificate,
  };
}
