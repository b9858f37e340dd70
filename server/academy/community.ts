// The search, the quiz, and how one stands among the others.
import type {
  AcademyKnowledgeRead,
  AcademyLeaderboardRead,
  AcademyLeagueRead,
  AcademyQuizRead,
  AcademySocial,
  AcademyTeamReport,
  QuizAnswerResult,
} from "../../contracts/academy";
import { stepTitle } from "../../lib/domain/academy";
import { weekdayIndex } from "../../lib/domain/calendar";
import { asText } from "../../lib/parse";
import { Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { isManagement, noCity, visibleCities } from "../ground/rights";
import { read, readByPost } from "../ground/route";
import { calendarDateOf, type World } from "../ground/world";
import { cabinetRead } from "../portal/photographer";
import { randomFor } from "../seed/random";
import { academyOf } from "./academy";
import { openModules, type Study, shownQuestion, studyOf, studyRead } from "./learner";
import { contentOf, figuresOf, hasRead, isDone, pointsOf, totalsOf, weekOf } from "./progress";
import { type Learner, learnerOf, type Question } from "./records";
import { readAnswer, reviewOf } from "./scoring";

/**
 * The cap is applied after the whole catalogue was searched, so it shortens the reply and not the
 * search.
 */
const MOST_RESULTS = 300;
const MOST_ROWS = 50;
const SNIPPET_LENGTH = 140;

/**
 * Query and text both pass through here, so "Ёлка" and "елка" meet. The replacement puts one
 * letter for one letter, which lets snippetOf use a place found in the folded text to cut the
 * unfolded one.
 */
function searched(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}

/** Around the first of the words, or from the beginning. */
function snippetOf(body: string, words: readonly string[]): string {
  // Bold marks go and runs of white space shrink to one space before any place is measured,
  // because the places below are indexes into this very string.
  const plain = body.replaceAll("**", "").replace(/\s+/g, " ").trim();
  const places = words.map((word) => searched(plain).indexOf(word)).filter((place) => place >= 0);
  // A word may stand in a title and not in the body, so places can be empty. The length of the
  // text then serves as the minimum, where Math.min of nothing would give Infinity.
  const first = Math.min(...places, plain.length);
  // A word within the first 70 characters keeps the snippet at the beginning. For one at 200 the
  // search for a space goes back from 153, so about 47 characters of context come before it and
  // the snippet starts on a whole word. Where no space is found, -1 + 1 gives 0.
  const start =
    places.length && first > SNIPPET_LENGTH / 2 ? plain.lastIndexOf(" ", first - SNIPPET_LENGTH / 3) + 1 : 0;
  const cut = plain.slice(start, start + SNIPPET_LENGTH);
  // When text remains after the cut, the last space and what follows it give way to the ellipsis,
  // so that no half word is shown.
  const isWhole = start + SNIPPET_LENGTH >= plain.length;
  return `${start ? "…" : ""}${isWhole ? cut : cut.replace(/\s\S*$/, "…")}`;
}

/**
 * Each word has to occur somewhere in the module's title, the lesson's title or its body, in any
 * order and also inside a longer word. An empty query leaves no words, and `every` holds for an
 * empty list, so all lessons of the open modules match.
 */
function knowledgeOf(query: string, study: Study): AcademyKnowledgeRead {
  const words = searched(query).split(/\s+/).filter(Boolean);
  const results = openModules(study).flatMap((module) =>
    contentOf(study.academy, module)
      .lessons.filter(({ title, body }) => {
        const text = searched([module.title, title, body].join(" "));
        return words.every((word) => text.includes(word));
      })
      .map(({ id, title, body }) => ({
        lessonId: id,
        moduleTitle: module.title,
        title,
        snippet: snippetOf(body, words),
      })),
  );
  return { ok: true, query, results: results.slice(0, MOST_RESULTS) };
}

/**
 * Asking and answering both take this pool. A question that was deleted, or whose module is not
 * open to the learner, is therefore not found when its answer arrives.
 */
function quizPool(study: Study): Question[] {
  const tests = openModules(study).flatMap((module) => contentOf(study.academy, module).tests);
  return study.academy.questions.filter(({ testId }) => tests.some(({ id }) => id === testId));
}

/** By account, so that a preview takes no question away from the learner. */
const questionsAsked = worldRecords("academy.questionsAsked", () => new Map<number, number>());

/** All of the pool in a new order each round, so that none returns before the others were asked. */
function nextQuestion(world: World, account: number, pool: readonly Question[]): Question | undefined {
  // The pool must not be empty, as its length divides below; the route checks that first. With 10
  // questions and 23 asked before, the round is 2 and the place in its order is 3. The order is
  // built from the same seed throughout a round, so the growing count walks through it.
  const asked = questionsAsked(world).get(account) ?? 0;
  questionsAsked(world).set(account, asked + 1);
  const round = Math.floor(asked / pool.length);
  return randomFor(`${world.epoch} ${account} quiz ${round}`).shuffled(pool)[asked % pool.length];
}

/**
 * An id that matches no module still gets the number of learners, without the module's part.
 * Having begun means one lesson read or a best result on record for one test, whatever its
 * percent.
 */
function socialOf(moduleId: string, { academy }: Study): AcademySocial {
  const learners = [...academy.learners.values()];
  const module = academy.modules.find(({ id }) => id === moduleId);
  const content = module && contentOf(academy, module);
  const hasBegun = (learner: Learner) =>
    content?.lessons.some(({ id }) => hasRead(learner, id)) || content?.tests.some(({ id }) => learner.best.has(id));
  return {
    ok: true,
    totalLearners: learners.length,
    ...(module && {
      module: {
        started: learners.filter(hasBegun).length,
        completed: learners.filter((learner) => isDone(academy, learner, module)).length,
      },
    }),
  };
}

/** The active people of the learner's city and the learner. The best come first, namesakes in the team's order. */
function standings<Figures extends object>(
  { city, employee, academy }: Study,
  figures: (learner: Learner) => Figures,
  score: (figures: Figures) => number,
) {
  // Rows without a score drop out before places are given, so a learner with nothing yet has no
  // `me`. Equal scores get successive places and not a shared one.
  const rows = city.employees
    .filter(({ id, status }) => status === "active" || id === employee.id)
    .map(({ id, fullName }) => ({ name: fullName, isMe: id === employee.id, ...figures(learnerOf(academy, id)) }))
    .filter((row) => score(row) > 0)
    .sort((one, other) => score(other) - score(one))
    .map((row, index) => ({ place: index + 1, ...row }));
  // Taken from all rows and not from the shortened list: someone at place 73 still sees that place
  // under the 50 leaders.
  const me = rows.find(({ isMe }) => isMe);
  return { leaders: rows.slice(0, MOST_ROWS), ...(me && { me }) };
}

/**
 * Days left fall from 6 at weekday index 0 to 0 at index 6, so the last day of the week shows
 * none.
 */
function leagueOf(study: Study): AcademyLeagueRead {
  const { today } = study;
  const rows = standings(
    study,
    (learner) => weekOf(learner, today),
    ({ weeklyXp }) => weeklyXp,
  );
  return { ok: true, ...rows, daysLeft: 6 - weekdayIndex(today) };
}

function fameOf(study: Study): AcademyLeaderboardRead {
  const { academy, today } = study;
  const rows = standings(
    study,
    (learner) => ({
      rankTitle: stepTitle(learner.step),
      testsPassed: figuresOf(academy, learner, today).testsPassed,
      points: pointsOf(learner),
    }),
    ({ points }) => points,
  );
  return { ok: true, ...rows };
}

export const communityRoutes = [
  studyRead("GET /api/academy/knowledge", ({ input }, study) => knowledgeOf(asText(input.q).trim(), study)),
  studyRead("GET /api/academy/social", ({ input }, study) => socialOf(asText(input.module), study)),
  studyRead("GET /api/academy/league", (_call, study) => leagueOf(study)),
  studyRead("GET /api/academy/leaderboard", (_call, study) => fameOf(study)),
  studyRead("GET /api/academy/quiz", ({ world, account }, study): AcademyQuizRead => {
    // An empty pool is a normal reply without a question, and the count of questions asked stays
    // as it was.
    const pool = quizPool(study);
    const question = pool.length ? nextQuestion(world, account.id, pool) : undefined;
    return { ok: true, ...(question && { question: shownQuestion(question) }) };
  }),
  // It stores nothing, so a preview may answer too.
  readByPost("POST /api/academy/quiz/answer", {
    ...cabinetRead,
    reply(call, cabinet): QuizAnswerResult {
      const { qid, answer } = call.input;
      const question = quizPool(studyOf(call, cabinet)).find(({ id }) => id === asText(qid));
      if (!question) throw new Refusal(422, "Этого вопроса больше нет. Возьми следующий");
      const { ok, correct, explanation } = reviewOf(question, readAnswer(answer, question));
      return { ok: true, correct, isCorrect: ok, explanation };
    },
  }),
  read("GET /api/academy/team", {
    who: isManagement,
    find: noCity,
    // The date is taken per city, since the figures depend on the day and cities need not share
    // one.
    reply({ world, account }): AcademyTeamReport {
      const academy = academyOf(world);
      const team = visibleCities(world, account).flatMap((city) =>
        city.employees
          .filter(({ status }) => status === "active")
          .map(({ id, fullName }) => ({
            employeeId: id,
            name: fullName,
            city: city.title,
            cityCode: city.code,
            ...figuresOf(academy, learnerOf(academy, id), calendarDateOf(city)),
          })),
      );
      return { ok: true, totals: totalsOf(academy), team };
    },
  }),
];
