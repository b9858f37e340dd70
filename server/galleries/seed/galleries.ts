import { storeFile } from "../../ground/files";
import { type City, timestamp } from "../../ground/world";
import { type Gallery, newGallery, newPhoto, type Photo } from "../records";
import { seededPicture } from "./pictures";

const HOUR_MS = 3_600_000;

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
        { kind: "area", x: 0.21, y: 0.32, w: 0.18, h: 0.27, note: "Лицо в тени: подними экспозицию" },
        { kind: "point", x: 0.85, y: 0.2, w: 0, h: 0, note: "Солнце пересвечено" },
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

/** The first photographer's: an expired one, one about to expire, a reviewed one and a fresh one. */
export function seedGalleries(city: City): Gallery[] {
  const { world, seed } = city;
  const employeeId = seed.team[0]?.id;
  if (seed.index !== 0 || !employeeId) return [];

  const made = (title: string, hoursAgo: number, pictures: number[], facts: Partial<Gallery> = {}): Gallery => ({
    ...newGallery(city, { employeeId, title, amount: null, createdAt: world.startedAt - hoursAgo * HOUR_MS }),
    photos: pictures.map((variant) => newPhoto(storeFile(world, seededPicture(variant)))),
    ...facts,
  });
  const expired = made("Выпускники у фонтана", 120, [1, 2], {
    amount: 2000,
    paid: true,
    viewCount: 6,
    downloadCount: 3,
  });
  const expiring = made("Прогулка с собакой", 69.5, [2, 3], { amount: 900, viewCount: 2 });
  const reviewed = made("Семья на набережной", 26, [0, 1, 2, 3], { workflowStatus: "changes", viewCount: 1 });
  for (const [place, review] of reviews(city).entries()) Object.assign(reviewed.photos[place] ?? {}, review);
  return [expired, expiring, reviewed, made("Мария и Олег", 1, [3, 0, 1])];
}
