// Practice: single questions in rounds of five. It earns nothing, and what was answered lives in the page only.
import type { AcademyQuizRead, QuizAnswerResult } from "../../../contracts/academy";
import { confettiBurst } from "../../../lib/screen/motion/motion";
import type { Academy } from "../frame/screen";
import { quizHtml, quizRoundHtml, ROUND_LENGTH, type Round, type ShownQuiz } from "./quiz-markup";

declare module "../frame/state" {
  interface LearnerState {
    quiz?: ShownQuiz;
    quizRound?: Round;
    /** Right answers in a row, also over several rounds. */
    quizInARow?: number;
  }
}

const FIRE_EVERY = 5;

export function createQuiz(academy: Academy) {
  const { state, host } = academy;

  const paint = () => academy.paint(quizHtml(state.quiz, state.quizRound ?? [], state.quizInARow ?? 0));

  function celebrate(): void {
    if (!academy.isQuiet()) confettiBurst(document.querySelector("#academyBody .acad-quiz"));
  }

  function load(): Promise<void> {
    return academy.load(
      () => academy.get<AcademyQuizRead>("/api/academy/quiz"),
      ({ question }) => {
        // A reply without a question leaves this empty, and submit takes that as nothing to send.
        state.quiz = question && { question, picked: [] };
        paint();
      },
    );
  }

  /** A round that is full is shown until a new one is asked for, so that it never gets a sixth answer. */
  function open(): unknown {
    const round = state.quizRound ?? [];
    // Four answers still load a question; the fifth makes the round full, and its result is
    // painted instead.
    if (round.length < ROUND_LENGTH) return load();
    academy.begin();
    return academy.paint(quizRoundHtml(round));
  }

  function goOn(): unknown {
    // The confetti looks up its element in the page, so the round's result has to be painted
    // first.
    const opening = open();
    const round = state.quizRound ?? [];
    if (round.length >= ROUND_LENGTH && round.every(Boolean)) celebrate();
    return opening;
  }

  function show(change: Partial<ShownQuiz>): void {
    // Puts a new object in place and leaves the old one as it was: submit still holds that one and
    // takes the earlier choice from it when sending fails.
    if (state.quiz) state.quiz = { ...state.quiz, ...change };
    paint();
  }

  function takeAnswer(answer: QuizAnswerResult): void {
    const { isCorrect } = answer;
    const inARow = isCorrect ? (state.quizInARow ?? 0) + 1 : 0;
    state.quizInARow = inARow;
    state.quizRound = [...(state.quizRound ?? []), isCorrect];
    show({ answer });
    document.querySelector("#academyBody [data-acad-quiz-next]")?.scrollIntoView({ block: "nearest" });
    if (!isCorrect) return;
    celebrate();
    // With 4 in a row stored, a right answer makes 5, and 5 % 5 is 0, so it is announced; the next
    // time is at 10.
    if (inARow % FIRE_EVERY === 0 && !academy.isQuiet()) host.toast(`⚡ ${inARow} подряд — огонь!`, "success");
  }

  async function submit(picked: readonly number[]): Promise<void> {
    const { quiz } = state;
    // The flag isSent is set before the request starts, so a second click during the wait ends
    // here. A failure clears it, and the same question can be sent again.
    if (!quiz || quiz.answer || quiz.isSent || !picked.length) return;
    const { id: qid, qtype } = quiz.question;
    const isStillOpen = academy.capture();
    show({ picked, isSent: true });
    let result: QuizAnswerResult;
    try {
      // A question with several answers sends the list, any other the bare number: [2] goes out as
      // 2.
      const answer = qtype === "multi" ? picked : picked[0];
      result = await academy.post<QuizAnswerResult>("/api/academy/quiz/answer", { qid, answer });
    } catch (error) {
      if (!isStillOpen()) return;
      show({ picked: quiz.picked, isSent: false, isFailed: true });
      throw error;
    }
    if (isStillOpen()) takeAnswer(result);
  }

  function pick(place: number): unknown {
    const { quiz } = state;
    if (quiz?.question.qtype !== "multi") return submit([place]);
    const others = quiz.picked.filter((picked) => picked !== place);
    // Picking again takes a choice back. With [0, 2] picked, 2 leaves the shorter [0], which is
    // kept; 1 removes nothing, so it is added: [0, 2, 1].
    return show({ picked: others.length < quiz.picked.length ? others : [...others, place] });
  }

  return {
    open,
    clicks: {
      "acad-quiz-opt": (place: string) => pick(Number(place)),
      "acad-quiz-submit": () => submit(state.quiz?.picked ?? []),
      "acad-quiz-next": goOn,
      "acad-quiz-round": () => {
        // Emptied before loading, since open would otherwise go on showing the finished round.
        state.quizRound = [];
        return load();
      },
    },
  };
}
