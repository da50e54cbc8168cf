// One exact colour a thing, to find out what stands at a pixel.
#property color _PickColour 1 1 1 1 main
#property texture _MainTex white main
#property state _ZTest 4
#pass Meshes faces both
#pass Sprites faces both
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
#if defined(PASS_Sprites) && defined(HAS_MainTex)
  if (texture(_MainTex, uv * _MainTex_ST.xy + _MainTex_ST.zw).a < 0.1) discard;
#endif
  return _PickColour;
}
#endif
