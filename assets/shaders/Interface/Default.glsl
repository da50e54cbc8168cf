#property color _Color 1 1 1 1 main
#property texture _MainTex white main
#property state _ZTest 4
#pass Main blend alpha write off faces both
#queue 3000
#include plain

// On canvases, canvas.glsl does the same for letters and shapes as well.
#ifdef FRAGMENT
vec4 Fragment() {
  vec4 color = _Color * tint;
#ifdef HAS_MainTex
  color *= texture(_MainTex, uv * _MainTex_ST.xy + _MainTex_ST.zw);
#endif
  return color;
}
#endif
