/*
 * Builds the posts that a new world starts with. Times are counted back from the world's start, so
 * the posts have the same age in each run. The inner helper fills in what a plain draft has, and
 * each entry adds its own facts on top. Tests rely on these titles, statuses and cities.
 */
import { HOUR_MS } from "../../lib/durations";
import { seededPicture } from "../galleries/seed/pictures";
import { storeFile } from "../ground/files";
import { newId } from "../ground/records";
import type { City, World } from "../ground/world";
import { authorOf } from "../seed/people";
import type { Post } from "./records";

/** One of every status, a common one, and one with photos. */
export function seedPosts(world: World): Post[] {
  const hoursAgo = (hours: number) => world.startedAt - hours * HOUR_MS;

  function post(
    login: string,
    city: City | undefined,
    hours: number,
    facts: Partial<Post> & Pick<Post, "title">,
  ): Post {
    const at = hoursAgo(hours);
    const shared = {
      id: newId(world),
      author: authorOf(world, login),
      city: city ?? null,
      createdAt: at,
      updatedAt: at,
    };
    // `facts` comes last, so an entry's status, photos or decision replace the defaults; an entry
    // with nothing but a title and a text stays a draft.
    return { ...shared, body: "", status: "draft", photos: [], revision: 1, ...facts };
  }

  // The first two cities by order. An undefined city would make a post common to all.
  const [home, second] = world.cities;
  // Made to be spread into an entry. Its hours must be fewer than the post's own, as 80 against
  // 90, or the decision would come before the post.
  const decidedBy = (login: string, hours: number, note = "") => ({
    decision: { byName: authorOf(world, login).fullName, at: hoursAgo(hours), note },
  });
  // Listed from 90 hours ago down to 2, because postsOf promises the oldest first and does not
  // sort.
  return [
    post("owner", undefined, 90, {
      title: "Фотографируемся в любую погоду",
      body: "Дождь за окном — не повод скучать. Наши фотографы ждут под навесами набережной и в парках.",
      status: "approved",
      ...decidedBy("director", 80),
    }),
    post("manager", home, 50, {
      title: "Скидка выходного дня",
      body: "В субботу и воскресенье второй кадр за полцены.",
      status: "rejected",
      ...decidedBy("regional", 44, "Скидку не согласовывали. Убери цену и расскажи о новых точках."),
    }),
    post("manager", home, 7, {
      title: "Новая точка на Причале",
      body: "С этой недели снимаем на Причале: закаты, чайки и лучший вид на маяк.",
      status: "pending",
      photos: [0, 1].map((variant) => storeFile(world, seededPicture(variant))),
    }),
    post("regional", second, 5, {
      title: "Вечерние прогулки",
      body: "По пятницам работаем до десяти вечера.",
      status: "pending",
    }),
    post("manager", home, 2, { title: "Отзывы гостей", body: "Собрать три лучших отзыва недели." }),
  ];
}
