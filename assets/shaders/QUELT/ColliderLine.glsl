// Segments of the same width on the screen wherever they stand. The first texture places hold the segment's other
// end and the side to which the corner moves.
#property color _BaseColor 1 1 1 1 main
#property float _Width 2
#property state _ZTest 4
#pass Main blend alpha write off faces both
#queue 3000
#define PLACES_ITSELF

#ifdef VERTEX
vec3 Vertex() {
  vec3 place = ToWorld(cornerPlace);
  vec4 here = toClip * vec4(place, 1.0), there = toClip * vec4(ToWorld(cornerUv.xyz), 1.0);
  if (there.w < 1e-4) there = mix(here, there, (here.w - 1e-4) / max(here.w - there.w, 1e-6));  // the other end lies behind
  vec2 way = (there.xy / there.w - here.xy / max(here.w, 1e-4)) * picture.xy;
  way = dot(way, way) > 1e-10 ? normalize(way) : vec2(1.0, 0.0);
  here.xy += vec2(-way.y, way.x) * cornerUv.w * _Width * picture.zw * here.w;
  here.z -= 2e-5 * here.w;  // before the surface it runs along
  gl_Position = here;
  return place;
}
#endif

#ifdef FRAGMENT
vec4 Fragment() { return _BaseColor; }
#endif
