import wasm from 'zxing-wasm/reader/zxing_reader.wasm?url'

export interface QrReader {
  detect: (picture: HTMLVideoElement) => Promise<{ rawValue: string }[]>
}

interface Detector {
  new (options: { formats: string[] }): QrReader
  getSupportedFormats: () => Promise<string[]>
}

const formats = ['qr_code']

/** Returns the browser's own QR code reader. If it has none, a library is loaded instead. */
export async function openQrReader(): Promise<QrReader> {
  const { BarcodeDetector: Platform } = window as { BarcodeDetector?: Detector }
  const known = await Platform?.getSupportedFormats().catch((): string[] => [])
  if (Platform && known?.includes('qr_code')) return new Platform({ formats })
  const { BarcodeDetector, prepareZXingModule } = await import('barcode-detector/ponyfill')
  prepareZXingModule({ overrides: { locateFile: () => wasm } })
  return new BarcodeDetector({ formats: ['qr_code'] })
}
