/** Says so where a QR code could not be drawn. */
export function drawQrPlaceholder(canvas: HTMLCanvasElement): void {
  const context = canvas.getContext("2d");
  if (!context) return;
  context.fillStyle = "#ffffff";
  context.fillRect(0, 0, canvas.width, canvas.height);
  Object.assign(context, {
    fillStyle: "#888888",
    font: "13px sans-serif",
    textAlign: "center",
    textBaseline: "middle",
  });
  context.fillText("QR недоступен", canvas.width / 2, canvas.height / 2);
}
