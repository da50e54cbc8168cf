// A whole sky by its figures: colours by height, a sun or moon, clouds, stars, and two ridges of hills at its edge. Dear:
// it is drawn into a cube once, and frames read that. Light is linear, lengths are in radians.
#property vector _Sun 0 1 0 0.03
#property vector _Disc 0 0 0 0.002
#property vector _Glow 0 0 0 8
#property vector _Halo 0 0 0 200
#property vector _At0 1 1 1
#property vector _At6 1 1 1
#property vector _At20 1 1 1
#property vector _At45 1 1 1
#property vector _At90 1 1 1
#property vector _HillsFar 1 1 1 0
#property vector _HillsNear 1 1 1 0
#property vector _Thin 0 0.25 1 1
#property vector _ThinDark 1 1 1 0.1
#property vector _ThinBright 1 1 1 0.7
#property vector _Stars 0 0 0 0
#property vector _CloudDark 1 1 1 0
#property vector _CloudBright 1 1 1 0
#property vector _Cloud0 0 0 0
#property vector _Cloud1 0 0 0
#property vector _Cloud2 0 0 0
#property vector _Cloud3 0 0 0
#property vector _Cloud4 0 0 0
#property vector _Cloud5 0 0 0
#property vector _Cloud6 0 0 0
#property vector _Cloud7 0 0 0
#property vector _Cloud8 0 0 0
#property vector _Cloud9 0 0 0
#property vector _Cloud10 0 0 0
#property vector _Cloud11 0 0 0
#property vector _Cloud12 0 0 0
#property vector _Cloud13 0 0 0
#pass Main write off faces both
#queue 2500
#include sky

#ifdef FRAGMENT
const float Degree = 0.0174532925;

float Random(vec2 p) {
  vec3 q = fract(vec3(p.xyx) * 0.1031);
  q += dot(q, q.yzx + 33.33);
  return fract((q.x + q.y) * q.z);
}
float Soft(vec2 p) {
  vec2 low = floor(p), f = p - low;
  f = f * f * (3.0 - 2.0 * f);
  return mix(mix(Random(low), Random(low + vec2(1.0, 0.0)), f.x),
             mix(Random(low + vec2(0.0, 1.0)), Random(low + vec2(1.0, 1.0)), f.x), f.y);
}
float Layers(vec2 p) {
  float sum = 0.0, share = 1.0;
  for (int i = 0; i < 5; ++i) {
    sum += share * Soft(p);
    share *= 0.5;
    p = 2.0 * vec2(0.79863551 * p.x - 0.60181502 * p.y, 0.60181502 * p.x + 0.79863551 * p.y) + 17.3;
  }
  return sum / 1.9375;
}

// A smooth curve through the colours at 0, 6, 20, 45 and 90 degrees.
vec3 Between(vec3 a, vec3 b, vec3 slopeA, vec3 slopeB, float from, float to, float high) {
  float wide = to - from, t = (high - from) / wide, u = 1.0 - t;
  return a * (1.0 + 2.0 * t) * u * u + b * (3.0 - 2.0 * t) * t * t + (slopeA * u - slopeB * t) * (t * u * wide);
}
vec3 ByHeight(float high) {
  vec3 a = _At0.rgb, b = _At6.rgb, c = _At20.rgb, d = _At45.rgb, e = _At90.rgb;
  vec3 sb = (c - a) / 20.0, sc = (d - b) / 39.0, sd = (e - c) / 70.0;
  if (high < 6.0) return Between(a, b, (b - a) / 6.0, sb, 0.0, 6.0, high);
  if (high < 20.0) return Between(b, c, sb, sc, 6.0, 20.0, high);
  if (high < 45.0) return Between(c, d, sc, sd, 20.0, 45.0, high);
  return Between(d, e, sd, vec3(0.0), 45.0, 90.0, high);
}

void Cloud(vec3 way, vec4 cloud, inout vec3 light) {
  if (cloud.z <= 0.0) return;
  float aside = atan(way.x, way.z) - cloud.x;
  aside -= 6.2831853 * floor(aside / 6.2831853 + 0.5);
  vec2 p = vec2(aside, 1.15 * (way.y - cloud.y)) / cloud.z;
  if (abs(p.x) > 1.2 || abs(p.y) > 0.8) return;
  float high = p.y, thick = 0.0;
  if (p.y < 0.0) p.y *= CloudBelow;
  CloudPart(p, vec3(-0.62, 0.0, 0.34), thick);
  CloudPart(p, vec3(-0.2, 0.12, 0.44), thick);
  CloudPart(p, vec3(0.28, 0.04, 0.4), thick);
  CloudPart(p, vec3(0.66, -0.02, 0.26), thick);
  light = mix(light, mix(_CloudDark.rgb, _CloudBright.rgb, smoothstep(-0.22, 0.45, high)), CloudCover(thick));
}

// One star in each cell of the cube's sides.
vec3 Star(vec3 way) {
  vec3 size = abs(way);
  float longest = max(size.x, max(size.y, size.z)), side;
  vec2 at;
  if (longest == size.x) { at = way.yz / way.x; side = way.x > 0.0 ? 0.0 : 1.0; }
  else if (longest == size.y) { at = way.xz / way.y; side = way.y > 0.0 ? 2.0 : 3.0; }
  else { at = way.xy / way.z; side = way.z > 0.0 ? 4.0 : 5.0; }
  const float Cells = 19.0, Pixel = 512.0;
  vec2 cell = (at * 0.5 + 0.5) * Cells, low = floor(cell) + side * 31.0;
  float r = Random(low + 0.5), r2 = r * r, r4 = r2 * r2, r10 = r4 * r4 * r2;
  vec2 place = 0.1 + 0.8 * vec2(Random(low + 7.7), Random(low + 13.1));
  float away = length(cell - floor(cell) - place) / Cells * 2.0 * Pixel, radius = 0.9 + 1.3 * r10;
  vec3 tint = mix(vec3(0.8, 0.9, 1.15), vec3(1.15, 1.0, 0.82), Random(low + 3.3));
  return tint * ((0.08 + 1.8 * r4 * r4) * (1.0 - smoothstep(radius - 0.6, radius + 0.6, away)));
}

float Ridge(float around, float top) {
  float wide = 0.2 * sin(3.0 * around) + 0.14 * sin(7.0 * around + 1.3);
  return top * (0.55 + wide + 0.13 * sin(13.0 * around + 0.4) + 0.04 * sin(31.0 * around + 2.0));
}
void Hills(float around, float high, float top, vec3 color, inout vec3 light) {
  float ends = Ridge(around, top);
  vec3 shown = mix(_At0.rgb, color, clamp(high / max(ends, 0.01), 0.0, 1.0));
  light = mix(light, shown, 1.0 - smoothstep(ends - 0.06, ends + 0.06, high));
}

vec4 Fragment() {
  vec3 way = normalize(placed.xyz - eye.xyz);
  float high = asin(clamp(way.y, -1.0, 1.0)) / Degree, around = atan(way.x, way.z);
  if (high <= 0.0) return vec4(ShowFar(_At0.rgb), 1.0);
  vec3 light = ByHeight(high);
  float toSun = dot(way, _Sun.xyz), near = max(toSun, 0.0), rising = smoothstep(0.0, 7.0, high);
  float away = acos(clamp(toSun, -1.0, 1.0));
  if (_Stars.x > 0.0) {
    float band = dot(way, normalize(vec3(0.35, 0.42, 0.84)));
    float dust = exp(-band * band * 30.0) * (0.4 + 0.6 * Layers(way.xz * 5.0 + way.y * 3.0));
    vec3 stars = Star(way) * smoothstep(7.0 * Degree, 8.0 * Degree, away) + vec3(0.010, 0.011, 0.016) * dust;
    light += stars * _Stars.x * smoothstep(3.0, 14.0, high);
  }
  light += (_Glow.rgb * pow(near, _Glow.w) + _Halo.rgb * pow(near, _Halo.w)) * rising;
  if (_Sun.w > 0.0) light = mix(_Disc.rgb, light, smoothstep(_Sun.w - _Disc.w, _Sun.w + _Disc.w, away));
  if (_Thin.x > 0.0) {
    vec2 p = way.xz / (way.y + 0.12);
    p = vec2(0.82903757 * p.x - 0.55919290 * p.y, 0.55919290 * p.x + 0.82903757 * p.y) * _Thin.z * vec2(1.0, _Thin.w);
    float b = Layers(0.7 * p), n = Layers(p + vec2(b, 0.6 * b));
    float cover = smoothstep(1.0 - _Thin.x, 1.0 - _Thin.x + _Thin.y, n);
    cover *= smoothstep(_ThinDark.w, _ThinDark.w + 8.0, high) *
             (1.0 - 0.75 * smoothstep(_ThinBright.w, _ThinBright.w + 30.0, high));
    float bright = clamp(0.25 + 0.75 * near * near * near + 0.5 * (0.6 - n), 0.0, 1.0);
    light = mix(light, mix(_ThinDark.rgb, _ThinBright.rgb, bright), cover);
  }
  Cloud(way, _Cloud0, light);
  Cloud(way, _Cloud1, light);
  Cloud(way, _Cloud2, light);
  Cloud(way, _Cloud3, light);
  Cloud(way, _Cloud4, light);
  Cloud(way, _Cloud5, light);
  Cloud(way, _Cloud6, light);
  Cloud(way, _Cloud7, light);
  Cloud(way, _Cloud8, light);
  Cloud(way, _Cloud9, light);
  Cloud(way, _Cloud10, light);
  Cloud(way, _Cloud11, light);
  Cloud(way, _Cloud12, light);
  Cloud(way, _Cloud13, light);
  Hills(around + 0.4, high, 3.6, _HillsFar.rgb, light);
  Hills(around + 2.1, high, 2.1, _HillsNear.rgb, light);
  return vec4(ShowFar(light), 1.0);
}
#endif
