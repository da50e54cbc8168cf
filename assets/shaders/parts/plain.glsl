// The corners of surfaces that no light changes.
VARYING vec3 place;
VARYING vec2 uv;
VARYING vec4 tint;

#ifdef VERTEX
void Vertex() {
  place = ToWorld(cornerPlace);
  uv = cornerUv.xy;
  tint = cornerColor;
  gl_Position = toClip * vec4(place, 1.0);
}
#endif
