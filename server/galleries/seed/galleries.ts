/*
 * Builds the galleries a city starts out with. The exported function picks a set by the city's
 * index and currency, and its inner builder makes each gallery from drawn pictures stored in the
 * world. Times are counted back from the world's start, so the ages stay the same whenever it is
 * started. One gallery then has review results laid over its first photos.
 */
import { HOUR_MS } from "../../../lib/durations";
import { storeFile } from "../../ground/files";
import { type City, timestamp } from "../../ground/world";
import { type Gallery, newGallery, newPhoto, type Photo } from "../records";
import { seededPicture } from "./pictures";

/**
 * Position decides which photo gets which review: the first entry goes to the first photo, and so
 * on. Each entry holds only the fields that differ from a new photo.
 */
function reviews({ world, seed }: City): Partial<Photo>[] {
  const manager = world.accounts.find(({ login }) => login === "manager")?.fullName ?? "";
  const hoursAgo = (hours: number) => timestamp(world.startedAt - hours * HOUR_MS);
  const reviewed = { reviewedAt: hoursAgo(20), reviewedBy: manager };
  return [
    {
      ...reviewed,
      rating: 4,
      status: "retouch",
      selected: true,
      comment: "Хороший свет и настроение. Поправь две вещи, и кадр можно в печать.",
      annotations: [
        { kind: "rect", x: 0.21, y: 0.32, w: 0.18, h: 0.27, note: "Лицо в тени: подними экспозицию", color: "red" },
        { kind: "point", x: 0.85, y: 0.2, w: 0, h: 0, note: "Солнце пересвечено", color: "red" },
      ],
      messages: [
        { role: "manager", author: manager, body: "Успеешь поправить до завтра?", createdAt: hoursAgo(20) },
        {
          role: "photographer",
          author: seed.team[0]?.fullName ?? "",
          body: "Да, после смены.",
          createdAt: hoursAgo(19),
        },
      ],
    },
    { ...reviewed, rating: 5, status: "selected", selected: true, comment: "Лучший кадр серии." },
    {
      ...reviewed,
      rating: 2,
      status: "reshoot",
      comment: "Герой сливается с фоном.",
      qualityFlags: [{ code: "low_resolution", label: "Низкое разрешение" }],
    },
  ];
}

/** Whoever of a team has no cabinet of their own here. */
const FURTHER_PLACE = 2;

export function seedGalleries(city: City): Gallery[] {
  if (!city.seed.points.length) return [];
  const { world, seed } = city;

  // The facts are spread last, so they win over what newGallery and the photo list set. The owner
  // is a place in the seed team, not an id.
  const made = (
    owner: number,
    title: string,
    hoursAgo: number,
    pictures: number[],
    facts: Partial<Gallery> = {},
  ): Gallery => ({
    ...newGallery(city, {
      employeeId: seed.team[owner]?.id ?? "",
      title,
      amount: null,
      createdAt: world.startedAt - hoursAgo * HOUR_MS,
    }),
    photos: pictures.map((variant) => newPhoto(storeFile(world, seededPicture(variant)))),
    ...facts,
  });

  // Tested before the currency, so the city with index 1 gets this pair whatever its money is.
  if (seed.index === 1) {
    return [
      made(0, "Детский праздник", 71.4, [1, 2, 3]),
      made(1, "Свадебная прогулка", 40, [0, 3, 1], { amount: 3500, paid: true, workflowStatus: "done", viewCount: 9 }),
    ];
  }
  // Any other city outside the rouble gets one gallery, and rouble cities other than the first get
  // none.
  if (city.currencyCode !== "RUB") return [made(0, "Юбилей у реки", 6, [2, 0], { amount: 12_000 })];
  if (seed.index !== 0) return [];

  // The first photographer's: an expired one, one about to expire, a reviewed one and a fresh one.
  const expired = made(0, "Выпускники у фонтана", 120, [1, 2], {
    amount: 2000,
    paid: true,
    viewCount: 6,
    downloadCount: 3,
  });
  const expiring = made(0, "Прогулка с собакой", 69.5, [2, 3], { amount: 900, viewCount: 2 });
  const reviewed = made(0, "Семья на набережной", 26, [0, 1, 2, 3], { workflowStatus: "changes", viewCount: 1 });
  // Changes the photo objects in place. There are three reviews for four photos, so the last photo
  // stays as newPhoto made it.
  for (const [place, review] of reviews(city).entries()) Object.assign(reviewed.photos[place] ?? {}, review);
  // Within one owner the order runs from old to new (120, 69.5, 26 and 1 hours for the first),
  // because ownGalleries merely reverses the list to show the newest first.
  return [
    expired,
    expiring,
    reviewed,
    made(0, "Мария и Олег", 1, [3, 0, 1]),
    made(FURTHER_PLACE, "Пара на закате", 30, [0, 1, 2, 3, 0, 1], { amount: 1500, workflowStatus: "ready" }),
    made(FURTHER_PLACE, "Друзья у маяка", 12, [3, 2], { workflowStatus: "reviewing" }),
    made(FURTHER_PLACE + 1, "Новая подборка", 2, []),
  ];
}
