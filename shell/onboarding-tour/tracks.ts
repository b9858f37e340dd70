import type { AppState } from "../../contracts/state";
import { administersAccess } from "../../lib/domain/account-roles";
import { isHiringOnly } from "../../lib/domain/hiring-only";

export interface TourStep {
  title: string;
  text: string;
  /** The first match that is on screen gets the ring. Without one the card stands alone. */
  target?: string;
  /** The screen that is opened for the step. */
  route?: string;
  /** A tab button that is clicked for the step, in the settings or in the cabinet. */
  tab?: string;
  /** The step offers the tracks instead of "Далее". */
  choice?: true;
}

interface Track {
  title: string;
  isAllowed(state: AppState): boolean;
  steps: readonly TourStep[];
}

const inManagerShell = ({ profile, portalMode }: AppState) => Boolean(profile) && !portalMode && !isHiringOnly(profile);

/** The group opens with it where the person's tabs stand in groups. */
const USERS_TAB = "#usersTabBtn, [data-settings-group=team]";

const TRACKS: Readonly<Record<string, Track>> = {
  basics: {
    title: "Где что находится",
    isAllowed: inManagerShell,
    steps: [
      {
        target: ".sidebar-nav, .bottom-tabbar",
        title: "Разделы",
        text: "Здесь только те разделы, к которым у тебя есть доступ.",
      },
      {
        target: "#citySwitcher",
        title: "Город",
        text: "Цифры и время относятся к выбранному городу. Рабочий день сменяется в 08:00 по его часам.",
      },
      { target: "#cmdkTrigger", title: "Поиск", text: "Находит разделы, людей и задачи. С клавиатуры — Ctrl+K." },
      {
        target: "#profileButton, .mobile-menu, [data-mobile-more]",
        title: "Профиль и настройки",
        text: "В меню профиля — фото, пароль, оформление и выход.",
      },
    ],
  },
  workday: {
    title: "Рабочий день",
    isAllowed: inManagerShell,
    steps: [
      {
        route: "today",
        target: "#betaStrip",
        title: "Цифры дня",
        text: "Оборот, касса и отправка пересчитываются с каждым чеком.",
      },
      {
        route: "today",
        target: "#betaList .beta-row, #betaList",
        title: "Выходы",
        text: "Одна карточка — один выход фотографа. Раскрой её, чтобы увидеть точку, время и чеки.",
      },
      {
        route: "today",
        target: "#saveState",
        title: "Сохранение",
        text: "Правки сохраняются сами. Пунктир значит, что они пока только на этом устройстве.",
      },
      {
        route: "today",
        target: "#betaChecks",
        title: "Чеки за день",
        text: "Чеки фотографов приходят сюда сами. Пропущенный можно внести вручную.",
      },
    ],
  },
  access: {
    title: "Команда и доступы",
    isAllowed: (state) => inManagerShell(state) && administersAccess(state.profile),
    steps: [
      {
        route: "settings",
        tab: USERS_TAB,
        target: "#usersTabBtn",
        title: "Аккаунты",
        text: "На этой вкладке видно, у кого какая роль и какие города.",
      },
      {
        route: "settings",
        tab: USERS_TAB,
        target: "[data-access-edit]",
        title: "Выдать или забрать город",
        text: "Отметь города и сохрани. Открытая CRM этого человека обновится в течение минуты.",
      },
    ],
  },
  photographer: {
    title: "Кабинет фотографа",
    isAllowed: ({ portalMode }) => portalMode,
    steps: [
      {
        tab: '[data-portal-tab="today"]',
        target: '[data-portal-view^="today"]:not([hidden])',
        title: "Сегодня",
        text: "Здесь твоя смена и чеки за день.",
      },
      {
        target: ".btn-main[data-check-add], [data-portal-tab=checks]",
        title: "Чеки",
        text: "Пробей чек сразу после продажи. Без сети он подождёт на телефоне и уйдёт сам.",
      },
      {
        target: "#portalAvatar, #portalNavToggle",
        title: "Меню",
        text: "Здесь статистика, смены и профиль с фото и паролем. Пройти тур ещё раз — кнопка «Обучение».",
      },
    ],
  },
};

const CHOICE: TourStep = {
  choice: true,
  title: "Тур по CRM",
  text: "Выбери, что показать. Это займёт меньше минуты.",
};

const CLOSING: TourStep = { title: "Готово", text: "Пройти тур ещё раз можно в настройках, на вкладке «Оформление»." };

export function tourTrackEntries(state: AppState): [name: string, title: string][] {
  return Object.entries(TRACKS).flatMap(([name, track]) => (track.isAllowed(state) ? [[name, track.title]] : []));
}

/** Nothing for a track that is not this person's; the choice of tracks for a name that is none. */
export function tourStepsFor(state: AppState, name = ""): TourStep[] {
  const track = Object.hasOwn(TRACKS, name) ? TRACKS[name] : undefined;
  if (!track) return tourTrackEntries(state).length ? [CHOICE] : [];
  if (!track.isAllowed(state)) return [];
  // The cabinet has no settings, and its last step has said where the tour is.
  return state.portalMode ? [...track.steps] : [...track.steps, CLOSING];
}
