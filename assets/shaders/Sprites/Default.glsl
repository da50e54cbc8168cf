#property color _Color 1 1 1 1 main
#property texture _MainTex white main
#pass Main blend alpha write off faces both
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  vec4 color = _Color * tint;
#ifdef HAS_MainTex
  color *= texture(_MainTex, uv * _MainTex_ST.xy + _MainTex_ST.zw);
#endif
  return vec4(ShowPlain(color.rgb, placed.xyz), color.a);
}
#endif
