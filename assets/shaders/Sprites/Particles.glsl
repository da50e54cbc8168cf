// Small pictures that fly. Their corners hold how each began: its place and way, and when (x), for how long (y), how
// large (z) and a number of its own (w). Three corners make one, around a circle with the radius 1.
#property color _Color 1 1 1 1 main
#property color _Late 1 1 1 1
#property vector _Force 0 0 0 0
#property vector _Grow 1 1 1 0
#property vector _Fade 0.1 0.5 0 0
#property vector _Stir 0 0 0 0
#property texture _MainTex white main
#property float _Now 0
#property state _ZWrite 0
#keywords _FLAKE _DROP _RING _FLAME _STAR
#pass Main blend premultiplied write off faces both
#queue 3000
#define PLACES_ITSELF
VARYING vec2 uv;
flat VARYING vec4 tint;

#ifdef VERTEX
// To and fro once in a turn, much cheaper than a sine.
vec3 Wave(vec3 turns) {
  vec3 part = fract(turns) * 2.0 - 1.0;
  return 4.0 * part * (1.0 - abs(part));
}

vec3 Vertex() {
  float age = _Now - cornerUv.x, share = age / cornerUv.y, chance = cornerUv.w;
  if (share < 0.0 || share >= 1.0) {
    gl_Position = vec4(2.0, 2.0, 2.0, 1.0);
    return vec3(0.0);
  }
  // The air slows it down to the speed at which it only falls.
  float drag = _Force.w, way = age, fall = 0.5 * age * age;
  if (drag > 0.0) {
    way = (1.0 - exp(-drag * age)) / drag;
    fall = (age - way) / drag;
  }
  float scale = length(vec3(WORLD_ROW(0).y, WORLD_ROW(1).y, WORLD_ROW(2).y));
  vec3 place = ToWorld(cornerPlace) + TurnToWorld(cornerNormal) * way + _Force.xyz * (fall * scale);
  float turn = 6.2831853 * chance;
  if (_Stir.x > 0.0) {
    vec3 first = chance * vec3(1.0, 0.7, 3.0), side = Wave(first + age * vec3(0.27, 0.18, 0.21)) - Wave(first);
    place += side * vec3(1.0, 0.4, 1.0) * (_Stir.x * scale);
  }

  vec4 here = toClip * vec4(place, 1.0);
  // The view's own directions are as long in the picture as these.
  vec2 metre = vec2(length(vec3(toClip[0].x, toClip[1].x, toClip[2].x)), length(vec3(toClip[0].y, toClip[1].y, toClip[2].y)));
  int corner = gl_VertexID % 3;
  uv = corner == 0 ? vec2(0.0, 2.0) : corner == 1 ? vec2(1.7320508, -1.0) : vec2(-1.7320508, -1.0);
  vec2 at = uv;
  float size = 0.5 * cornerUv.z * scale * mix(_Grow.x, _Grow.y, share), shade = 1.0;
#ifdef _DROP
  vec3 speed = TurnToWorld(cornerNormal) * exp(-drag * age) + _Force.xyz * (way * scale);
  vec4 before = toClip * vec4(place - speed * 0.01, 1.0);
  vec2 along = (here.xy / max(here.w, 1e-4) - before.xy / max(before.w, 1e-4)) / metre;
  along = dot(along, along) > 1e-12 ? normalize(along) : vec2(0.0, 1.0);
  at = along * (at.y * _Grow.z) + vec2(along.y, -along.x) * at.x;
#elif defined _FLAKE || defined _FLAME || defined _STAR || defined HAS_MainTex  // others are round
  float angle = turn + _Stir.y * age * (fract(chance * 7.0) * 2.0 - 1.0) * 6.2831853;
#ifdef _FLAME
  angle = 0.5 * sin(angle);
#endif
  at.y *= _Grow.z;
#ifdef _FLAKE
  // It tumbles: seen from its side it is narrow, and its two faces are not equally bright.
  float tumble = cos(turn * 5.0 + age * (4.0 + 5.0 * fract(chance * 13.0)));
  at.y *= 0.15 + 0.85 * abs(tumble);
  shade = 0.82 + 0.18 * tumble;
#endif
  float c = cos(angle), s = sin(angle);
  at = vec2(at.x * c - at.y * s, at.x * s + at.y * c);
#endif
#if defined _FLAKE || defined _RING || defined _STAR
  // Close to the eye, one piece would cover half the view.
  const float Largest = 0.05;  // of the picture's height
  size = min(size, Largest * here.w / metre.y);
#endif
  here.xy += at * metre * size;
  gl_Position = here;

  tint = cornerColor * _Color * mix(vec4(1.0), _Late, share);
  tint.rgb *= shade;
  if (_Fade.x > 0.0) tint.a *= min(share / _Fade.x, 1.0);
  if (_Fade.y > 0.0) tint.a *= min((1.0 - share) / _Fade.y, 1.0);
#ifdef _STAR
  tint.a *= 0.55 + 0.45 * sin(age * 9.0 + turn * 3.0);
#endif
  return place;
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
  float cover;
#ifdef HAS_MainTex
  vec4 seen = texture(_MainTex, clamp(uv * 0.5 + 0.5, 0.0, 1.0));
  cover = seen.a * tint.a;
#elif defined _FLAKE
  vec2 edge = abs(uv);
  if (max(edge.x, edge.y * 1.3) > 0.7) discard;
  cover = tint.a;
#elif defined _RING
  float far = length(uv), rim = clamp(1.0 - 7.0 * abs(far - 0.84), 0.0, 1.0);
  vec2 shine = uv - vec2(-0.35, 0.4);
  cover = tint.a * clamp(0.12 * step(far, 0.84) + rim + clamp(1.0 - 18.0 * dot(shine, shine), 0.0, 1.0), 0.0, 1.0);
#elif defined _FLAME
  // Round below, pointed above.
  float width = uv.x / max(1.0 - 0.62 * (uv.y + 1.0) * 0.5, 0.1), far = width * width + uv.y * uv.y, body = max(1.0 - far, 0.0);
  cover = tint.a * body * (2.0 - body);
#elif defined _STAR
  vec2 arm = abs(uv);
  float body = max(1.0 - dot(uv, uv), 0.0);
  cover = tint.a * body * min(0.012 / (arm.x * arm.y + 0.006) + body * body * 0.35, 1.0);
#else
  float body = max(1.0 - dot(uv, uv), 0.0);
  cover = tint.a * body * body;
#endif
  vec3 color = tint.rgb;
#ifdef HAS_MainTex
  color *= seen.rgb;
#endif
  return vec4(ShowPlain(color, placed.xyz) * cover, cover * (1.0 - _Fade.z));
}
#endif
