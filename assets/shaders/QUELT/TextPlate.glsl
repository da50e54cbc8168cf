// A rectangle with round corners that fills its quad; its size and radius are in metres.
#property color _BaseColor 0 0 0 0.7 main
#property vector _Size 1 1 0 0
#property float _Radius 0
#pass Main blend alpha write off faces both
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  float radius = min(_Radius, min(_Size.x, _Size.y) * 0.5);
  vec2 beyond = abs(uv - 0.5) * _Size.xy - _Size.xy * 0.5 + radius;
  float outside = length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - radius;
  float inside = clamp(0.5 - outside / max(fwidth(outside), 1e-6), 0.0, 1.0);
  return vec4(ShowPlain(_BaseColor.rgb, placed.xyz), _BaseColor.a * inside);
}
#endif
