#property light _BaseColor 1 1 1 1 main
#property texture _BaseMap white main
#property float _Smoothness 0.5
#property float _Metallic 0
#property float _BumpScale 1
#property float _Cutoff 0.5
#property light _EmissionColor 0 0 0 1
#property float _QueltReflect 0
#property float _OcclusionStrength 1
#property float _QueltCover 0
#property texture _BumpMap flat
#property texture _MetallicGlossMap white
#property texture _OcclusionMap white
#property texture _EmissionMap white
#property state _Surface 0
#property state _SrcBlend 1
#property state _DstBlend 0
#property state _ZWrite 1
#property state _ZTest 4
#property state _Cull 2
#property state _ColorMask 15
#keywords _EMISSION _ALPHATEST_ON _SURFACE_TYPE_TRANSPARENT _CORNER_COLORS
#keywords _BUMP_ELSEWHERE _SURFACE_ELSEWHERE _OCCLUSION_ELSEWHERE _EMISSION_ELSEWHERE
#include light

VARYING vec3 normal;
#define NORMAL normal
#if defined(HAS_BaseMap) || defined(HAS_BumpMap) || defined(HAS_MetallicGlossMap) || defined(HAS_EmissionMap) || defined(HAS_OcclusionMap)
#define TEXTURED
VARYING vec2 uv;
#endif
#if defined(TEXTURED) && (defined(_BUMP_ELSEWHERE) || defined(_SURFACE_ELSEWHERE) || defined(_OCCLUSION_ELSEWHERE) || defined(_EMISSION_ELSEWHERE))
#define ELSEWHERE  // some pictures are read at the mesh's second places
VARYING vec2 uvElsewhere;
#endif
#ifdef HAS_BumpMap
VARYING vec4 tangent;
#endif
#ifdef _CORNER_COLORS
VARYING vec4 tint;  // linear
#endif

#ifdef VERTEX
vec3 Vertex() {
  normal = NormalToWorld(cornerNormal);
#ifdef TEXTURED
  uv = cornerUv.xy;
#endif
#ifdef ELSEWHERE
  uvElsewhere = cornerUv1.xy;
#endif
#ifdef HAS_BumpMap
  tangent = vec4(TurnToWorld(cornerTangent.xyz), cornerTangent.w);
#endif
#ifdef _CORNER_COLORS
  tint = vec4(ToLight(cornerColor.rgb), cornerColor.a);
#endif
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
  vec4 base = _BaseColor;
#ifdef _CORNER_COLORS
  // Paint covers the colours of the corners, but not which of them are darker.
  float shade = dot(tint.rgb, vec3(0.2126, 0.7152, 0.0722)) * _QueltCover;
  base *= _QueltCover > 0.0 ? vec4(vec3(clamp(shade, 0.4, 1.2)), tint.a) : tint;
#endif
#ifdef TEXTURED
  vec2 at = uv * _BaseMap_ST.xy + _BaseMap_ST.zw, atBump = at, atSurface = at, atOcclusion = at, atEmission = at;
#ifdef _BUMP_ELSEWHERE
  atBump = uvElsewhere;
#endif
#ifdef _SURFACE_ELSEWHERE
  atSurface = uvElsewhere;
#endif
#ifdef _OCCLUSION_ELSEWHERE
  atOcclusion = uvElsewhere;
#endif
#ifdef _EMISSION_ELSEWHERE
  atEmission = uvElsewhere;
#endif
#endif
#ifdef HAS_BaseMap
  vec4 texel = texture(_BaseMap, at);
  base *= vec4(ToLight(texel.rgb), texel.a);
#endif
#ifdef _ALPHATEST_ON
  if (base.a < _Cutoff) discard;
#endif
  vec3 place = placed.xyz;
  Surface s = Surface(place, normalize(normal), base.rgb, _Metallic, _Smoothness);
#ifdef HAS_BumpMap
  vec3 bump = texture(_BumpMap, atBump).xyz * 2.0 - 1.0;
  vec3 along = normalize(tangent.xyz), up = cross(s.normal, along) * tangent.w;
  s.normal = normalize(along * bump.x * _BumpScale + up * bump.y * _BumpScale + s.normal * bump.z);
#endif
  if (!gl_FrontFacing) s.normal = -s.normal;
#ifdef HAS_MetallicGlossMap
  vec4 gloss = texture(_MetallicGlossMap, atSurface);  // red: metallic, alpha: smoothness
  s.metallic *= gloss.r;
  s.smoothness *= gloss.a;
#endif
  vec3 light = Lit(s, _QueltReflect);
#ifdef HAS_OcclusionMap
  light *= mix(1.0, texture(_OcclusionMap, atOcclusion).g, _OcclusionStrength);
#endif
#ifdef _EMISSION
  vec3 glow = _EmissionColor.rgb;
#ifdef HAS_EmissionMap
  glow *= ToLight(texture(_EmissionMap, atEmission).rgb);
#endif
  light += glow;
#endif
#ifdef _SURFACE_TYPE_TRANSPARENT
  return vec4(Show(light, place), base.a);
#else
  return vec4(Show(light, place), 1.0);
#endif
}
#endif
