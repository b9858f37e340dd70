// Receipts for the seeds.
import { sha256 } from "@noble/hashes/sha2";
import { fromBase64, toHex } from "../ground/bytes";
import type { StoredFile } from "../ground/files";

/** A bank's confirmation of a transfer, as a small PNG. */
const PICTURE = [
  "iVBORw0KGgoAAAANSUhEUgAAAPAAAAFAAgMAAAD/hhnAAAAADFBMVEX////IzNIuqm48QkymWryAAAABZklEQVR42u2XQXLDIAxFPSw5CvfpfX",
  "wUlgyXbO04xqTTcaKvNgnT9xbZPYMEQdI0AQAAwP8h1Vo9rmqHi1uzY2Ft6evC2tJxl4tj18q+266VfcdDLo5dC/vu3Do/Uw69nPV82TPW58uc",
  "MZd841oz1i+bjHLos5WM6b652VY59vEm41nFPtO6XNbkqXJe4y/iHZkvH5LfoCTLZbsvmpy3I9fkLWSznMMRsl2ejpAFObWQBTm2kAU5tJDN8h",
  "ruHrL9qJbfPWS7vMS7h2yXl2XbbTHLpXsI7f/n4y0THoO5PQqCnFvIgtxO2Shfb3SQauxmzVEr0L9V6Ozy64q7qydxdUOva+J8vaer63X1265O",
  "3zdjuKYb11zlm+hcs6RvigUAgEf5PAUZGXkkGQAAAGD6+Ma9jgN5TBkAAMauzz8//A9WDOS3lQEAYNz6fD6O3akYyG8tAwDA6PPz+cOPPKYMAA",
  "AAAAB/wBdgtBJL0KkDYgAAAABJRU5ErkJggg==",
].join("");

/** One page. Its font knows Latin letters only. */
export function pdfSaying(text: string): string {
  // The text goes between the parentheses of a PDF string as it is, so it must hold no backslash
  // and no unpaired parenthesis.
  const drawing = `BT /F1 16 Tf 30 100 Td (${text}) Tj ET`;
  // An object's number is its place here plus one. References such as 2 0 R and 5 0 R rely on this
  // order.
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>",
    `<</Length ${drawing.length}>>\nstream\n${drawing}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
  ];
  let body = "%PDF-1.4\n";
  // Entry for object 0, the head of the free list. Each xref entry must take exactly 20 bytes,
  // hence the space before the line break.
  let offsets = "0000000000 65535 f \n";
  objects.forEach((object, place) => {
    // Must come before the object is appended, while body.length is still the object's start: 9
    // for the first, after the header. Characters equal bytes only as long as the text is ASCII.
    offsets += `${String(body.length).padStart(10, "0")} 00000 n \n`;
    body += `${place + 1} 0 obj\n${object}\nendobj\n`;
  });
  const size = objects.length + 1;
  // The xref table follows the body directly, so body.length is also its offset.
  return `${body}xref\n0 ${size}\n${offsets}trailer\n<</Size ${size}/Root 1 0 R>>\nstartxref\n${body.length}\n%%EOF\n`;
}

function sample(extension: string, type: string, content: Uint8Array<ArrayBuffer>) {
  return { extension, type, content, sha256: toHex(sha256(content)) };
}

const SAMPLES = {
  picture: sample("png", "image/png", fromBase64(PICTURE) ?? new Uint8Array()),
  pdf: sample("pdf", "application/pdf", new TextEncoder().encode(pdfSaying("Payment confirmed"))),
};

/** The id has to be unique only among the files of its record. */
export function seededFile(form: keyof typeof SAMPLES, id: number, title: string, date: string): StoredFile {
  // The extension only helps to form the name and stays out of the stored file.
  const { extension, ...file } = SAMPLES[form];
  return { ...file, id: String(id), name: `${title} ${date}.${extension}`, storedAt: Date.parse(`${date}T18:00Z`) };
}
