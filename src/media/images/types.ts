/** A picture that the hub keeps for one of its records. */
export interface EntityImage {
  id: string
  /** Newer hubs may send other values than these. */
  entityType: 'room' | 'dashboard' | 'system' | 'user' | 'note' | (string & {})
  entityId: string
  entityName: string
  imageType: 'avatar' | 'thumbnail' | 'cover' | 'layout' | (string & {})
  imageUrl: string | null
  /** The address of the picture if `imageUrl` is missing. */
  filePath: string | null
  fileName: string
  width: number | null
  height: number | null
  /** Bytes. */
  fileSize: number | null
}
