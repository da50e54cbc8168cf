// A grid on the ground: a line each metre, a stronger one each ten; it fades where its lines run together.
#property color _BaseColor 1 1 1 0.25 main
#property color _MajorColor 1 1 1 0.5
#pass Main blend alpha write off faces both
#queue 3000
#include plain

#ifdef FRAGMENT
float Lines(vec2 at, float width) {
  vec2 pixel = max(fwidth(at), 1e-6), near = abs(fract(at - 0.5) - 0.5) / pixel;
  vec2 line = clamp(width + 0.5 - near, 0.0, 1.0) * clamp(0.6 - pixel * 2.0, 0.0, 0.6) / 0.6;
  return max(line.x, line.y);
}
vec4 Fragment() {
  vec4 small = _BaseColor, large = _MajorColor;
  small.a *= Lines(placed.xz, 0.5);
  large.a *= Lines(placed.xz / 10.0, 0.9);
  return large.a > small.a ? large : small;
}
#endif
