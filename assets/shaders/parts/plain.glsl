// The corners of surfaces that no light changes.
VARYING vec2 uv;
VARYING vec4 tint;

#ifdef VERTEX
vec3 Vertex() {
  uv = cornerUv.xy;
  tint = cornerColor;
  return ToWorld(cornerPlace);
}
#endif
