// Handles to move things by: in front of everything, with a dark edge that keeps them apart from bright rooms. The far
// half of a ring is faint.
#property color _Color 1 1 1 1 main
#property float _Ring 0
#property float _EdgePixels 1.3
#pass Edge blend alpha write off faces back
#pass Main blend alpha write on
#queue 3200
#define PLACES_ITSELF
VARYING vec2 shade;  // how it faces the viewer; how much of it shows

#ifdef VERTEX
vec3 Vertex() {
  vec3 place = ToWorld(cornerPlace), normal = normalize(NormalToWorld(cornerNormal));
  vec3 middle = vec3(WORLD_ROW(0).w, WORLD_ROW(1).w, WORLD_ROW(2).w);
  vec3 toEye = eye.w > 0.5 ? normalize(eye.xyz - middle) : -facing.xyz;
  float size = length(TurnToWorld(vec3(1.0, 0.0, 0.0)));
  float ahead = dot(place - middle, toEye) / max(size, 1e-6);
  shade = vec2(dot(normal, toEye), mix(1.0, mix(0.28, 1.0, smoothstep(-0.12, 0.04, ahead)), _Ring));
  gl_Position = toClip * vec4(place, 1.0);
#ifdef PASS_Edge
  vec4 beside = toClip * vec4(place + normal * size * 0.01, 1.0);
  vec2 way = (beside.xy / beside.w - gl_Position.xy / gl_Position.w) * picture.xy;
  if (dot(way, way) > 1e-12) gl_Position.xy += normalize(way) * 2.0 * _EdgePixels * picture.zw * gl_Position.w;
#endif
  gl_Position.z = gl_Position.z * 0.01 - gl_Position.w * 0.985;
  return place;
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
#ifdef PASS_Edge
  return vec4(0.04, 0.06, 0.1, 0.55 * shade.y * _Color.a);
#else
  return vec4(_Color.rgb * (0.74 + 0.26 * clamp(shade.x, 0.0, 1.0)), _Color.a * shade.y);
#endif
}
#endif
