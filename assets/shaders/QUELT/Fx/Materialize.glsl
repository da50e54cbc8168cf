// Somebody is built from the ground up: above the edge there is nothing yet, and the edge glows.
#property light _BaseColor 1 1 1 1 main
#property texture _BaseMap white main
#property color _EdgeColor 0.4 2 1.8 1
#property float _Cutoff 0
#property float _Progress 1
#property float _MinY 0
#property float _MaxY 2
#pass Main faces both
#include light

VARYING vec3 normal;
VARYING vec2 uv;
VARYING vec4 tint;

#ifdef VERTEX
vec3 Vertex() {
  normal = NormalToWorld(cornerNormal);
  uv = cornerUv.xy;
  tint = cornerColor;
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
  vec4 base = _BaseColor * vec4(ToLight(tint.rgb), 1.0);
#ifdef HAS_BaseMap
  vec4 texel = texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
  base *= vec4(ToLight(texel.rgb), texel.a);
#endif
  if (base.a < _Cutoff) discard;
  vec3 place = placed.xyz, cell = floor(place * 60.0);
  float grain = fract(sin(dot(cell, vec3(12.9898, 78.233, 37.719))) * 43758.5453);
  float high = (_MaxY - _MinY) * 0.12;
  float above = place.y + grain * high - mix(_MinY, _MaxY + high, _Progress);
  if (above > 0.0 && _Progress < 1.0) discard;
  Surface s = Surface(place, normalize(normal), base.rgb, 0.0, 0.3);
  if (!gl_FrontFacing) s.normal = -s.normal;
  vec3 light = Lit(s);
  if (_Progress < 1.0) light += ToLight(_EdgeColor.rgb) * smoothstep(-high, 0.0, above);
  return vec4(Show(light, place), 1.0);
}
#endif
