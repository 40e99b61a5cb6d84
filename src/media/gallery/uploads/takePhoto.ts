/** Opens the phone's camera. Returns null if the user closes it without taking a photo. */
export async function takePhoto(): Promise<File | null> {
  const { Camera, CameraResultType, CameraSource } = await import('@capacitor/camera')
  try {
    const { webPath } = await Camera.getPhoto({
      resultType: CameraResultType.Uri,
      source: CameraSource.Camera,
      quality: 90,
    })
    if (!webPath) return null
    const picture = await (await fetch(webPath)).blob()
    return new File([picture], `photo_${Date.now()}.jpg`, { type: 'image/jpeg' })
  } catch (error) {
    if (/cancel/i.test((error as Error).message)) return null
    throw error
  }
}
