// A band with round ends, in texels: the first texture places hold its ends, the second its radius.
#pass Main blend alpha depth off write off faces both
#queue 3000
VARYING vec4 ends;
VARYING vec4 ink;
VARYING float radius;

#ifdef VERTEX
vec3 Vertex() {
  ends = cornerUv;
  radius = cornerUv1.x;
  ink = cornerColor;
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
  vec2 way = ends.zw - ends.xy, from = placed.xy - ends.xy;
  float share = clamp(dot(from, way) / max(dot(way, way), 1e-6), 0.0, 1.0);
  float inside = clamp(radius + 0.5 - length(from - way * share), 0.0, 1.0);
  if (inside <= 0.0) discard;
  return vec4(ink.rgb, ink.a * inside);
}
#endif
