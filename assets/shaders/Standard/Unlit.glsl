#property color _BaseColor 1 1 1 1 main
#property texture _BaseMap white main
#property float _Cutoff 0.5
#property state _Surface 0
#property state _SrcBlend 1
#property state _DstBlend 0
#property state _ZWrite 1
#property state _ZTest 4
#property state _Cull 2
#property state _ColorMask 15
#keywords _ALPHATEST_ON _SURFACE_TYPE_TRANSPARENT _CORNER_COLORS
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  vec4 color = _BaseColor;
#ifdef _CORNER_COLORS
  color *= tint;
#endif
#ifdef HAS_BaseMap
  color *= texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
#endif
#ifdef _ALPHATEST_ON
  if (color.a < _Cutoff) discard;
#endif
#ifndef _SURFACE_TYPE_TRANSPARENT
  color.a = 1.0;
#endif
  return vec4(ShowPlain(color.rgb, placed.xyz), color.a);
}
#endif
