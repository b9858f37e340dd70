// What is asked about first and done at once: deletions, and making a city's file common.

import { report } from "../../../lib/screen/outcome";
import type { Drive, OfflineRecord, Part } from "../context";
import { type DriveDocument, type DriveFolder, titleOf } from "../record";
import type { Change, Road } from "./road";

interface Words {
  question: string;
  waits: string;
  done: string;
}

export function deletionOf(drive: Drive, document: OfflineRecord, title: string): Change {
  return {
    path: `/api/documents/${document.id}`,
    method: "DELETE",
    body: { city: document.city },
    offline: drive.commandOn("document.delete", document),
    title,
    failure: "Не удалось удалить",
  };
}

export function createRemoval(drive: Drive, road: Road): Part {
  const { host } = drive;

  async function act(change: Change, { question, waits, done }: Words): Promise<void> {
    const isCurrent = host.capture();
    if (!(await host.confirm(question)) || !isCurrent()) return;
    const { entityKey, operation } = change.offline;
    if (road.waiting(entityKey, operation).length) return host.toast(waits, "info");
    const outcome = await road.send(change);
    if (!report(host, outcome, done, waits)) return;
    if (outcome.kind === "accepted") await drive.reload();
  }

  function removeFolder(folder: DriveFolder): Promise<void> {
    const change: Change = {
      path: `/api/document-folders/${folder.id}/delete`,
      body: { city: folder.city },
      offline: drive.commandOn("document.folder.delete", folder),
      title: folder.name,
      failure: "Не удалось удалить",
    };
    return act(change, {
      question: `Удалить папку «${folder.name}»? Удалить можно только пустую папку.`,
      waits: "Сохранено на устройстве — ждёт подтверждения сервера.",
      done: "Папка удалена",
    });
  }

  async function removeDocument(document: DriveDocument): Promise<void> {
    return act(deletionOf(drive, document, titleOf(document)), {
      question: `Удалить «${titleOf(document)}»? Файл будет удалён безвозвратно.`,
      waits: "Предложение об удалении сохранено — ждёт подтверждения сервера.",
      done: "Документ удалён",
    });
  }

  async function share(document: DriveDocument): Promise<void> {
    const offline = drive.commandOn("document.set_city", document);
    if (road.waiting(offline.entityKey, offline.operation).length) {
      return host.toast("Смена города уже ожидает подтверждения сервера.", "info");
    }
    // Sent directly, the city is the new one; in the queue it is the one whose lease the command stands on.
    const body = drive.listing()?.isLeased ? { city: document.city, targetCity: "" } : { city: "" };
    const change: Change = {
      path: `/api/documents/${document.id}/city`,
      body,
      offline,
      title: titleOf(document),
      failure: "Не удалось изменить",
    };
    return act(change, {
      question: `Сделать «${titleOf(document)}» общим для всех городов? Он перестанет быть привязан к городу.`,
      waits: "Предложение о смене города сохранено — ждёт подтверждения сервера.",
      done: "Документ теперь общий — виден во всех городах",
    });
  }

  return {
    onFolder: { remove: removeFolder },
    onDocument: { remove: removeDocument, share },
  };
}
