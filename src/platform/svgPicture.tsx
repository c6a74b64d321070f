interface SvgPictureProps {
  /** A whole SVG document. It is shown as a picture, so nothing in it runs or is fetched. */
  xml: string;
  width: number;
  height: number;
}

/** The picture is decoration: what holds it carries the name. */
export function SvgPicture({ xml, ...size }: SvgPictureProps) {
  return <img alt="" draggable={false} src={`data:image/svg+xml,${encodeURIComponent(xml)}`} {...size} />;
}
