/** The types of photos and films that Chromium doesn't recognise on each system. */
const typesByEnding = new Map([
  ['heic', 'image/heic'],
  ['heif', 'image/heif'],
  ['mov', 'video/quicktime'],
  ['avi', 'video/x-msvideo'],
])

/**
 * Returns the file, with a type by its name if the browser has given it none. Otherwise an iPhone's
 * photos and films (`IMG_1.HEIC`, `IMG_2.MOV`) couldn't be told from other files.
 */
export function withFileType(file: File): File {
  const ending = file.name.toLowerCase().split('.').pop()!
  const type = file.type ? undefined : typesByEnding.get(ending)
  return type ? new File([file], file.name, { type, lastModified: file.lastModified }) : file
}
