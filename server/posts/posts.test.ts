/*
 * Drives the posts API through an in-process server and checks who may decide a post, what an edit
 * does to its photos, what a list holds, and how queued writes are repeated or refused. Each test
 * calls setUp for a server and three helpers bound to it, then works with logins and city codes
 * that the seed must supply. The list test also leans on the seeded posts themselves, so changing
 * their titles, cities or statuses changes its result.
 */
import { expect, test } from "vitest";
import type { PostRecord, PostsReply } from "../../contracts/posts";
import { seededPicture } from "../galleries/seed/pictures";
import { toBase64 } from "../ground/bytes";
import { startInProcess } from "../in-process";

/**
 * The same seeded bytes that the seed stores as photos, here wrapped as a data URL because that is
 * how a client sends them.
 */
const picture = (variant: number) => `data:image/png;base64,${toBase64(seededPicture(variant).content)}`;

function setUp() {
  const server = startInProcess();
  const list = async (login: string, query = "city=severogorsk") =>
    (await server.api(login).get<PostsReply>(`/api/posts?${query}`)).body;
  // The defaults stand before `body`, so a test can override them. With an `id` in `body` the same
  // call edits that post, and without `submit` it saves a draft.
  const save = async (login: string, body: object) =>
    (await server.api(login).post<{ post: PostRecord }>("/api/posts", { title: "Новый", city: "severogorsk", ...body }))
      .body.post;
  // Hands back the status alone, since these tests tell refusals apart by number.
  const act = async (login: string, { id }: PostRecord, action: string, body: object = {}) =>
    (await server.api(login).post(`/api/posts/${id}/${action}`, body)).status;
  return { server, list, save, act };
}

test("somebody else decides a post, once, and its author learns of it", async () => {
  const { server, save, act } = setUp();
  const post = await save("regional", { submit: true });
  // 422, not 403: the regional passes both checks of rights and is stopped as the post's author.
  expect(await act("regional", post, "decide", { status: "approved" })).toBe(422);
  expect(await act("manager", post, "decide", { status: "approved" })).toBe(403);
  expect(await act("owner", post, "decide", { status: "rejected", note: "Короче" })).toBe(200);
  // The director may decide, but the post is already rejected and no longer pending.
  expect(await act("director", post, "decide", { status: "approved" })).toBe(422);
  const { items } = (await server.api("regional").get<{ items: object[] }>("/api/notifications?limit=50")).body;
  expect(items).toContainEqual(expect.objectContaining({ entityId: `post-decided-${post.id}-rejected` }));
});

test("a second city for a while makes nobody decide posts", async () => {
  const { server, save, act } = setUp();
  const post = await save("regional", { submit: true });
  const loan = { targetRef: `a:${server.account("manager").accountId}`, city: "primorsk", expiresOn: "2026-07-18" };
  // Asserted so that the 403 below cannot come from a loan that failed.
  expect((await server.api("owner").post("/api/access-delegations", loan)).status).toBe(200);
  expect(await act("manager", post, "decide", { status: "approved" })).toBe(403);
});

test("photos that are left out stay, and an empty list removes them", async () => {
  const { save } = setUp();
  const post = await save("manager", { photos: [picture(0), picture(1)] });
  // No `photos` key at all: readPhotos gives undefined and the two stored pictures stay.
  expect((await save("manager", { id: post.id, title: "Другой" })).photoCount).toBe(2);
  expect((await save("manager", { id: post.id, photos: [] })).photoCount).toBe(0);
});

test("a city's list has the common posts and no other city's; the count ignores the status", async () => {
  const { list } = setUp();
  const titles = (await list("manager")).items.map(({ title }) => title);
  expect(titles).toContain("Фотографируемся в любую погоду");
  expect(titles).not.toContain("Вечерние прогулки");
  // The filter leaves the one seeded draft, while the count still finds the one pending post of
  // this city.
  expect(await list("manager", "city=severogorsk&status=draft")).toMatchObject({ items: [{}], pendingCount: 1 });
  expect((await list("regional", "city=all")).items.map(({ title }) => title)).toContain("Вечерние прогулки");
});

test("a queued post is made once for the city that was chosen, and a queued decision knows its post's state", async () => {
  const { server, list, save, act } = setUp();
  const { offlineOperations, offlineCurrent } = await list("manager");
  const envelope = { offlineProtocol: 3, expectedActor: offlineOperations.actor };
  const created = {
    ...envelope,
    offlineOperation: "posts.upsert",
    clientKey: "op:post-number-1",
    expectedCity: "severogorsk",
    expectedCurrent: offlineCurrent,
    entityKey: "posts:severogorsk",
    title: "Из очереди",
    body: "",
    city: "severogorsk",
    submit: true,
  };
  await server.api("manager").post("/api/posts", created);
  // The same `clientKey` a second time is answered with success, and the list below shows that no
  // second post was made.
  expect((await server.api("manager").post("/api/posts", created)).status).toBe(200);
  expect((await list("manager")).items.filter(({ title }) => title === "Из очереди")).toHaveLength(1);

  const post = await save("manager", { submit: true });
  const rejected = {
    ...envelope,
    expectedActor: (await list("regional")).offlineOperations.actor,
    offlineOperation: "posts.reject",
    clientKey: "op:post-number-2",
    expectedCity: "severogorsk",
    expectedCurrent: post._offlineCurrent,
    entityKey: post.id,
    status: "rejected",
    note: "",
  };
  // The post stays pending, so its status matches what the queued decision expects. Its revision
  // went from 1 to 2, and that alone makes the 409.
  await save("manager", { id: post.id, title: "Переписан", submit: true });
  expect(await act("regional", post, "decide", rejected)).toBe(409);
});
