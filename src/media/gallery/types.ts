/** A photo or film of the household. */
export interface GalleryItem {
  id: string
  /** The owner. */
  userId: string
  mediaType: 'photo' | 'video'
  url: string | null
  thumbnailUrl: string | null
  caption: string | null
  /** True if all users can see it. */
  shared: boolean
  albumId: string | null
  originalFileName: string
  takenAt: string | null
  createdAt: string
  /** The length of a film, in seconds. */
  duration: number | null
  width: number | null
  height: number | null
  /** Bytes. */
  fileSize: number | null
}

export interface GalleryAlbum {
  id: string
  userId: string
  name: string
  description: string
  shared: boolean
  coverThumbnailUrl: string | null
  itemCount: number
}

export type AlbumForm = Pick<GalleryAlbum, 'name' | 'description' | 'shared'>
