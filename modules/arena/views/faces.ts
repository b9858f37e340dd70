import type { CityDuelParticipant, DuelParticipant } from "../../../contracts/arena";
import { photoUrlOf } from "../../../lib/domain/people";

interface Face {
  name: string;
  faceOf: string;
  photo: string;
}

/** The photos of other cities' people are not shown. */
export function photographerFace(person: DuelParticipant): Face {
  const name = person.name || "Фотограф";
  return { name, faceOf: name, photo: person.networkPublic ? "" : person.avatarUrl || photoUrlOf(person.employeeId) };
}

/** A city has the face of its leader. */
export function cityFace(side: CityDuelParticipant): Face {
  return { name: side.cityName || "Город", faceOf: side.captainName || "Капитан", photo: side.captainAvatarUrl };
}
