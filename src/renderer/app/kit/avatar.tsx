import { isImageAvatar, isSvgAvatar } from './avatar-value.ts'
import { classNames } from './class-names.ts'
import './avatar.css'

type AvatarImageProps = { value?: string; fallback: string; className?: string }

export function AvatarImage({ value, fallback, className }: AvatarImageProps) {
  const shown = value || fallback
  const isImage = isImageAvatar(shown)
  return (
    <span
      className={classNames('ui-avatar', isImage && 'is-image', isSvgAvatar(shown) && 'is-svg', className)}
    >
      {isImage ? <img src={shown} alt="" draggable={false} /> : shown}
    </span>
  )
}

/** The small avatar beside a name. */
export function AvatarBadge({ avatar, fallback = 'AI' }: { avatar?: string; fallback?: string }) {
  return <AvatarImage value={avatar} fallback={fallback} className="reader-avatar-badge" />
}
