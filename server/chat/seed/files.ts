// Two drawn views of the city and a recording, for the seeded messages.
import { sha256 } from "@noble/hashes/sha2";
import { fromBase64, toHex } from "../../ground/bytes";
import type { ChatFile } from "../records";

/**
 * Base64 text in pieces. They must be joined in this order with nothing between them, since
 * `picture` decodes the result as one string.
 */
const EMBANKMENT = [
  "iVBORw0KGgoAAAANSUhEUgAAAeAAAAFABAMAAACW5rJIAAAAElBMVEWBlqvm1qRfepNKYHg4SVzJ09ygh/r8AAACaElEQVR42u3b0U3jQBiFUd",
  "MB6QBFUAEdICpAov9WEOKBJJ4xEbFj+/7ne+FhvbBnPRkyk/EwSJIkSZIkSZIkSZIkSZKmejj8VIxbhXzqrSA+9+aLL73x4pH38FjsBmff4pY3",
  "Wtz0Bg/q9g0OvsUdb+4trgbujejYMd31ht7i/g0OvcXlwBPezDFdDTw1oiPHdDnwpDdxTAMDV5qzAmctYGBgYGBgYGBgYGBgYOthYOBAsI34+E",
  "/TfJiWDvaBePwhj2pnPOqd4nEwLR5c7qxludO09c5LlzsRX++Zh3pPtZR7bqnek2n1nj2s93SpJEmSJEnSMh17AQMDAwMDrwF++fz4Bl5+AQYG",
  "BjZLAwMDAwMDA88KPv4dMDAw8HZWS8D54M43+P0CDHyfeXieFx5wPnhrszQw8FbAM/23FQRPTaPAwMDAZulF3qXOBt7OBgDwXcHX/stnXC0B54",
  "PXnKWBgcPeeBQEjwcnMPCOV0tzg9t/9AS8InjeWRoYOOyNx1XgfayWgDvg1g/aJfi61RIwcNgGQEGw38PAUethYGAbAMDWw8B2POx42PGw42ED",
  "ANgGALDfw8DWw8DANgCAbQDsH/xaLGBgYGBgYGBgYGBgYGBgYGBgYGBgYGBgYGBgYGBgYOAI8HuxgE+6OBMz/Y32cnEf/Hb+V58nf85+LjakgY",
  "GBgYGBgYGBgW8CRy6MmhcPwQuj5sVew8DAwMDAwMDAwMCLgPNWUUPwwqh5sSENDAwMDAwMDAwMfCu4yMdLQ/DCqHmx1zAwMDAwMDAwMDDwP8HZ",
  "5+7GFw/Z5+7GF3sNAwMDAwMDAwMv1ReScCLliGboBgAAAABJRU5ErkJggg==",
].join("");

const HILLS = [
  "iVBORw0KGgoAAAANSUhEUgAAAeAAAAFABAMAAACW5rJIAAAAD1BMVEW3m4Pw3LSDa1tqVkpLPjgrtfWKAAAESElEQVR42u3by40jORBFUU2UA9",
  "MeFN440EC6MP7b1OjuAkqf/JBKksmIuLHX4uC+1KJKebtxHMdxHMdxHMdxHMdxHMdxHMdxHMdxHMdxHMdxHDfifnzdvzm4//z4vmzeDOJHb3zx",
  "sze6+NUbXLziDf1dvRY4cuJ1b2DxhjfsqLcCh02cDrzpDbrp7cBBE+94YybOBt5bdMhNpwPveiNuOht4f9EBN50OfOCNt2nAwcFHj3C4hxgwYM",
  "CAAQMGDBgwYMCAAQPOCOZPPIBvyR7iG+DYm+afadE3fQMce9P8qCX6pg8++hkt8UFgU7TEBx+UPlOBJa/i9xZtv8EKlfg4cKxRl3gjjbpk0KFG",
  "XRY4zqhLvVHEt8JBux113dulD16niWveH5ZCiIvfELdnsNNRF9+L123id72xxbYGVrLAkRNLucS2BVaywFETS7nEtgdWssARE0u5xHYEVrLA0R",
  "JLucRWAlaywJESS7nEVgpWssBREku5xFYDVrLAERJLucRWC1aywN4TS7nE9g64etQ/fQeuTvyxOPfWipflp+tB1476Y1kW54GrEv/2TiKWRoj/",
  "eKcYtZ0Bqy7wFIlPeYsTf3knSCyNEC/LLGI7C1bNoCcY9WlvUeI778WJpRHi+8DXJrYWYNV5LxU38R4mfvJeOGpphPg58HWJrRVYVYGvS9zMu5",
  "t4WWYRSyPEH2vgxfegd0e96r0kcVPvZuL1wFcklkaIt7zjxdYarIpBXzHq5t7VxNuBRyeWhoh3vGMTWw+wqrxjxV28L4k/9sGLd++L+MA7LrH1",
  "Aqsq8LjE3bwPiY+9o8TSEHGBd8yorSdYVYHHJO7q/U5c5B2RWBoiXpZJxNYbrIpBjxh1d+/fxMXe3omlIeLywJ0T2wiwqrx9xUO8+qzy9hz1GK",
  "/+qwMvzgctVXr7JZ7U20086aC7jdqmDdwp8cSBuySe2ttBPPOgu4x68sDNE2vywK0T2/TexuLpB9141HIQuGVicxG4YWIn3mZiH4NuN2pzE7hR",
  "Yj+B2yT25G0h9jToJqP2Ffh8YjkLfDaxufOeFHsb9NlRy2HgM4nNY+AziX163xf7HPT7ozavgd9N7Dfwe4k9e98ROx70e6P2Hbg+sXwHrk5s3r",
  "21Yu+Drh21/AeuSmwRAtckjuEtF4cYdMWoLUrg0sRhAhcmDuQtEgcadNmoQwUuSKxYgQ8TWzTvkTjYoA9HrXiBdxNbwMC7iUN6d8QhB70zagsa",
  "eDNx2MAbiQN7V8VxB70x6tCBVxIrdOCVxMG9r+LYg14ZdfTAL4nDB35OHN/7JI4+6JdRJwj8mDhB4MfEGbwP4gSDfhx1isD3iXMEvkucxPstTj",
  "Ho+1H/n+wAAwYMGDBgwIABAwYMGDBgwIABAwYMGDBgwIABAwYMGDBgwIABAwYMGDBgwIABAwYMGDBgwIABAwYMGDBgwIABAwYMGDBgwIABAwYM",
  "GPDR/QL7I/bFpky4dwAAAABJRU5ErkJggg==",
].join("");

/**
 * Samples a second. With one channel and one byte a sample it is also the number of bytes a
 * second, which is why the header gets it twice.
 */
const RATE = 8000;
/**
 * Sets both the number of samples and the `duration` in `seededRecording`, so the stated length
 * matches the sound.
 */
const SECONDS = 9;

/** A short tune in place of a voice. */
function recording(): Uint8Array<ArrayBuffer> {
  // One byte a sample: 8000 × 9 = 72000 samples are also 72000 bytes, and the 44 bytes of the
  // header come on top.
  const length = RATE * SECONDS;
  const bytes = new Uint8Array(44 + length);
  const view = new DataView(bytes.buffer);
  const write = (place: number, text: string) => bytes.set(new TextEncoder().encode(text), place);
  write(0, "RIFF");
  // The RIFF size leaves out its own first eight bytes: 36 + 72000 = 72036 for a file of 72044.
  // The `true` in these calls asks for little-endian order, which WAV requires; DataView writes
  // big-endian without it.
  view.setUint32(4, 36 + length, true);
  write(8, "WAVEfmt ");
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, RATE, true);
  view.setUint32(28, RATE, true);
  view.setUint16(32, 1, true);
  // Eight-bit WAV samples are unsigned, so silence is 128 and not 0. The loop below swings around
  // that value.
  view.setUint16(34, 8, true);
  write(36, "data");
  view.setUint32(40, length, true);
  const notes = [392, 440, 494, 587, 494, 440];
  for (let sample = 0; sample < length; sample++) {
    // Notes last half a second, so the six take three seconds and the tune is heard three times.
    // Sample 6000 is at 0.75 s: `time * 2` is 1.5, which picks note 1 (440 Hz) at half its
    // loudness.
    const time = sample / RATE;
    const pitch = notes[Math.floor(time * 2) % notes.length] ?? 440;
    const fading = 1 - ((time * 2) % 1);
    // At most 40 either side of 128, so 88 to 168: it fits a byte, where a larger value would wrap
    // around.
    bytes[44 + sample] = 128 + Math.round(40 * fading * Math.sin(2 * Math.PI * pitch * time));
  }
  return bytes;
}

/**
 * The hash is taken from the content given here. `messageId` and `storedAt` stay 0 until `say` in
 * `rooms.ts` posts the message and writes them into this same object.
 */
function file(id: string, name: string, type: string, content: Uint8Array<ArrayBuffer>, ownerId: string): ChatFile {
  const sha = toHex(sha256(content));
  return { id, name, type, content, sha256: sha, storedAt: 0, ownerId, clientKey: "", messageId: 0 };
}

function picture(id: string, name: string, base64: string, ownerId: string): ChatFile {
  const content = fromBase64(base64) ?? new Uint8Array();
  // The size is stated by hand, not read from the image, so a drawing of another size needs new
  // numbers here.
  return { ...file(id, name, "image/png", content, ownerId), width: 480, height: 320 };
}

export function seededPhotos(ownerId: string): ChatFile[] {
  return [picture("photo-1", "Набережная.png", EMBANKMENT, ownerId), picture("photo-2", "Сопки.png", HILLS, ownerId)];
}

export function seededRecording(ownerId: string): ChatFile {
  return { ...file("voice-1", "Голосовое.wav", "audio/wav", recording(), ownerId), duration: SECONDS };
}
