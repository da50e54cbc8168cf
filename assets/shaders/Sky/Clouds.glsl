// A bright sky with a halo round the sun and a few round clouds.
#property vector _Low 1 1.08 1.12
#property vector _High 0.2 0.52 1.1
#property vector _Halo 0.22 0.187 0.132
#property vector _CloudLow 0.98 1.08 1.18
#property vector _CloudHigh 1.75 1.72 1.66
#property vector _Disc0 0 0 0
#property vector _Disc1 0 0 0
#property vector _Disc2 0 0 0
#property vector _Disc3 0 0 0
#property vector _Disc4 0 0 0
#property vector _Cloud0 0 0 0
#property vector _Cloud1 0 0 0
#property vector _Cloud2 0 0 0
#property vector _Cloud3 0 0 0
#property vector _Cloud4 0 0 0
#property vector _Cloud5 0 0 0
#property vector _Cloud6 0 0 0
#property vector _Cloud7 0 0 0
#pass Main write off faces both
#queue 2500
#include sky

#ifdef FRAGMENT
void Part(vec2 p, vec4 disc, inout float thick) {
  if (disc.z > 0.0) CloudPart(p, disc.xyz, thick);
}

void Cloud(vec3 way, vec4 cloud, inout vec3 light) {
  if (cloud.z <= 0.0) return;
  float aside = atan(way.z, -way.x) - cloud.x;
  aside -= 6.2831853 * floor(aside / 6.2831853 + 0.5);
  vec2 p = vec2(aside, 1.15 * (way.y - cloud.y)) / cloud.z;
  if (abs(p.x) > 3.0 || abs(p.y) > 2.0) return;
  float high = p.y, thick = 0.0;
  if (p.y < 0.0) p.y *= CloudBelow;
  Part(p, _Disc0, thick);
  Part(p, _Disc1, thick);
  Part(p, _Disc2, thick);
  Part(p, _Disc3, thick);
  Part(p, _Disc4, thick);
  light = mix(light, mix(_CloudLow.rgb, _CloudHigh.rgb, smoothstep(-0.5, 1.1, high)), CloudCover(thick));
}

vec4 Fragment() {
  vec3 way = normalize(placed.xyz - eye.xyz);
  vec3 light = mix(_Low.rgb, _High.rgb, sqrt(max(way.y, 0.0)));
  light += _Halo.rgb * pow(max(dot(way, sunDirection.xyz), 0.0), 20.0);
  Cloud(way, _Cloud0, light);
  Cloud(way, _Cloud1, light);
  Cloud(way, _Cloud2, light);
  Cloud(way, _Cloud3, light);
  Cloud(way, _Cloud4, light);
  Cloud(way, _Cloud5, light);
  Cloud(way, _Cloud6, light);
  Cloud(way, _Cloud7, light);
  return vec4(ShowFar(light), 1.0);
}
#endif
