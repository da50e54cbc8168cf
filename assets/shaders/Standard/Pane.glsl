// A pane of a window: hardly seen from the front, it mirrors its surroundings where one looks along it.
#property color _Color 0.91 0.96 1 0.055 main
#property float _Smoothness 0.9
#pass Main blend alpha write off faces both
#queue 3000
#include light
#include even

#ifdef FRAGMENT
vec4 Fragment() {
  vec4 pane = vec4(ShowPlain(_Color.rgb, placed.xyz), _Color.a);
#if defined(REFLECTING) && !defined(QUICK)
  vec3 toEye = eye.w > 0.0 ? normalize(eye.xyz - placed.xyz) : -facing.xyz, n = normalize(normal);
  float mirrored = 0.6 * exp2(-9.28 * abs(dot(n, toEye)));
  vec3 seen = Show(MirroredFrom(placed.xyz, reflect(-toEye, n), 1.0 - _Smoothness), placed.xyz);
  float shown = pane.a + mirrored * (1.0 - pane.a);
  pane = vec4(mix(pane.rgb, seen, mirrored / shown), shown);
#endif
  return pane;
}
#endif
