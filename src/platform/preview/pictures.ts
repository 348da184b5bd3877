/** A sharp picture of a written page, for a camera before which nobody holds anything. */
export async function testPicture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(1200, 1600);
  const draw = canvas.getContext('2d');
  if (!draw) throw new Error('no canvas');
  draw.fillStyle = '#8a7560';
  draw.fillRect(0, 0, 1200, 1600);
  draw.fillStyle = '#fbf8ef';
  draw.fillRect(90, 90, 1020, 1420);
  draw.fillStyle = '#23324a';
  draw.font = '600 58px Georgia, serif';
  draw.fillText('Discharge summary', 160, 220);
  draw.font = '38px Georgia, serif';
  for (let line = 0; line < 20; line++) {
    draw.fillText('practice page · fever · three days · no names', 160, 310 + line * 58);
  }
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
}
