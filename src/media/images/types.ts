/** A picture that the hub keeps for one of its records. */
export interface EntityImage {
  id: string
  /** Hubs may know kinds that this client doesn't. */
  entityType: 'room' | 'dashboard' | 'system' | 'user' | 'note' | (string & {})
  entityId: string
  entityName: string
  imageType: 'avatar' | 'thumbnail' | 'cover' | 'layout' | (string & {})
  imageUrl: string | null
  /** Where it is when there is no `imageUrl`. */
  filePath: string | null
  fileName: string
  width: number | null
  height: number | null
  /** Bytes. */
  fileSize: number | null
}
