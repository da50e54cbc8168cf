// The light around it: a spark (0), a ring on the ground (1), a column (2).
#property color _Color 0.3 0.9 0.8 1 main
#property float _Shape 0
#property float _Fade 1
#pass Main blend add write off faces both
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  vec2 from = uv * 2.0 - 1.0;
  float far = length(from), glow;
  if (_Shape < 0.5) glow = pow(max(1.0 - far, 0.0), 2.0);
  else if (_Shape < 1.5) glow = smoothstep(0.28, 0.0, abs(far - 0.7)) * smoothstep(1.0, 0.9, far);
  else glow = pow(max(1.0 - abs(from.x), 0.0), 1.5) * pow(1.0 - uv.y, 1.3);
  return vec4(_Color.rgb * _Color.a * _Fade * glow, 1.0);
}
#endif
