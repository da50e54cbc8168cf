// Light that marks a place: rings that spread over the ground (mode 0), or a column that rises (mode 1). What stands in
// it keeps its colours: up to there, it is faint.
#property color _Color 1 0.8 0.3 1 main
#property float _Intensity 1
#property float _Mode 0
#property float _Speed 1
#property float _Fade 1
#pass Main blend add write off faces both
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  float time = clock.y * _Speed, glow;
  if (_Mode < 0.5) {
    float far = length(uv - 0.5) * 2.0;
    glow = smoothstep(1.0, 0.75, far) * (0.25 + 0.75 * pow(0.5 + 0.5 * cos((far * 3.0 - time) * 6.2831853), 6.0)) * smoothstep(0.0, 0.35, far);
  } else {
    glow = (1.0 - uv.y) * mix(0.12, 1.0, smoothstep(0.2, 0.55, uv.y)) * (0.75 + 0.25 * sin((uv.y * 4.0 - time) * 6.2831853));
  }
  return vec4(_Color.rgb * _Color.a * _Intensity * _Fade * glow, 1.0);
}
#endif
