import wasm from 'zxing-wasm/reader/zxing_reader.wasm?url'

export interface QrReader {
  detect: (picture: HTMLVideoElement) => Promise<{ rawValue: string }[]>
}

interface Detector {
  new (options: { formats: string[] }): QrReader
  getSupportedFormats: () => Promise<string[]>
}

const formats = ['qr_code']

/** Returns the browser's own QR code reader, or the one of a library if the browser has none. */
export async function openQrReader(): Promise<QrReader> {
  const { BarcodeDetector: BrowserDetector } = window as { BarcodeDetector?: Detector }
  const supportedFormats = await BrowserDetector?.getSupportedFormats().catch((): string[] => [])
  if (BrowserDetector && supportedFormats?.includes('qr_code'))
    return new BrowserDetector({ formats })
  const { BarcodeDetector, prepareZXingModule } = await import('barcode-detector/ponyfill')
  prepareZXingModule({ overrides: { locateFile: () => wasm } })
  return new BarcodeDetector({ formats: ['qr_code'] })
}
