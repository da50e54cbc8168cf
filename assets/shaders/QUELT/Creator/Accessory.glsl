// What characters carry and wear: one colour, a little gloss.
#property light _BaseColor 1 1 1 1 main
#property light _Color 1 1 1 1
#property float _Smoothness 0.35
#property float _Metallic 0
#include light
#include even

#ifdef FRAGMENT
vec4 Fragment() {
  Surface s = Surface(placed.xyz, normalize(normal), _BaseColor.rgb * _Color.rgb, _Metallic, _Smoothness);
  return vec4(Show(Lit(s), s.place), 1.0);
}
#endif
