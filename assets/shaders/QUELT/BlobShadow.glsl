// A soft dark spot under somebody, who would seem to float without it.
// Black: it keeps the colour of what it lies on, as real shadows do, and is still to be seen by night.
#property color _Color 0 0 0 0.42 main
#property float _Fade 1
#pass Main blend alpha write off faces both
#queue 2990
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  vec2 from = uv * 2.0 - 1.0;
  float near = max(1.0 - dot(from, from), 0.0);
  return vec4(_Color.rgb, _Color.a * _Fade * near * near);
}
#endif
