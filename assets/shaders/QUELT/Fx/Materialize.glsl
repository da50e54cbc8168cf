// Somebody is built from the ground up: above the edge there is only their outline in light, and the edge shines.
#property light _BaseColor 1 1 1 1 main
#property texture _BaseMap white main
#property color _EdgeColor 0.4 2 1.8 1
#property float _Cutoff 0
#property float _Progress 1
#property float _MinY 0
#property float _MaxY 2
#pass Outline blend alpha write off
#pass Main faces both
#queue 2900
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
  // The edge is a calm wave, a hand high.
  const float Wave = 0.05, Shine = 0.16;
  vec3 place = placed.xyz;
  float wave = Wave * (sin(place.x * 19.0 + _Progress * 9.0) + sin(place.z * 23.0 - _Progress * 7.0)) * 0.5;
  float above = place.y + wave - mix(_MinY - Wave, _MaxY + Wave + Shine, _Progress);
  vec3 hue = _EdgeColor.rgb / max(max(_EdgeColor.r, _EdgeColor.g), max(_EdgeColor.b, 0.001));
#ifdef PASS_Outline
  if (above <= 0.0 || _Progress >= 1.0) discard;
  float turned = 1.0 - abs(dot(normalize(normal), normalize(eye.xyz - place)));
  return vec4(ShowPlain(mix(hue, vec3(1.0), 0.4), place), (0.1 + 0.6 * turned * turned) * smoothstep(0.0, 0.12, _Progress));
#else
  if (above > 0.0 && _Progress < 1.0) discard;
  vec3 bright = ToLight(mix(hue, vec3(1.0), 0.55)) * 1.1;
  // One looks into who isn't closed yet: into light.
  if (!gl_FrontFacing && _Progress < 1.0) return vec4(Show(bright, place), 1.0);
  Surface s = Surface(place, normalize(gl_FrontFacing ? normal : -normal), base.rgb, 0.0, 0.1);
  float near = clamp(1.0 + above / Shine, 0.0, 1.0);
  return vec4(Show(mix(Lit(s), bright, _Progress < 1.0 ? near * near * near : 0.0), place), 1.0);
#endif
}
#endif
