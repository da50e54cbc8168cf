// The ground of an open space: a picture that repeats without showing it, soft patches, the sky that it mirrors, and the
// haze into which it fades before it ends.
#property light _BaseColor 1 1 1 1 main
#property texture _BaseMap white main
#property float _Smoothness 0.25
#property float _Metallic 0
#property float _BumpScale 0.4
#property float _QueltReflect 0
#property vector _Vary 0 0 0 0
#property vector _SoftShare 1 1 1 1
#property vector _Ends 0 0 500 0
#property vector _SkyTurn 1 0 1 0
#property texture _BumpMap flat
#property texture _Noise white
#property cube _Sky
#include light

VARYING vec2 uv;

#ifdef VERTEX
vec3 Vertex() {
  uv = cornerUv.xy;
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
vec2 Turned(vec2 at, float often) {  // by 53 degrees: the second reading never meets the first
  return often * vec2(0.60181502 * at.x - 0.79863551 * at.y, 0.79863551 * at.x + 0.60181502 * at.y);
}

vec4 Fragment() {
  vec3 place = placed.xyz, way = place - eye.xyz;
  float away = length(way);
  vec3 toEye = -way / max(away, 1e-4);
  vec2 at = uv * _BaseMap_ST.xy + _BaseMap_ST.zw;
  vec3 shown = texture(_BaseMap, at).rgb, normal = vec3(0.0, 1.0, 0.0);
  float patches = texture(_Noise, place.xz / 171.0).r * 2.0 - 1.0;
#ifndef QUICK
  shown = mix(shown, texture(_BaseMap, Turned(at, 0.37)).rgb, _Vary.y);
  patches = patches * 0.5 + texture(_Noise, place.xz / 47.0).r - 0.5;
#ifdef HAS_BumpMap
  vec2 bump = texture(_BumpMap, at).xy * 2.0 - 1.0;
  if (_Vary.z > 0.0) bump = 0.5 * bump + 0.7 * (texture(_BumpMap, Turned(at, 0.29)).xy * 2.0 - 1.0);
  bump *= _BumpScale / (1.0 + away / 20.0);
  normal = normalize(vec3(bump.x, 1.0, bump.y));
#endif
#endif
  vec3 color = ToLight(shown) * _BaseColor.rgb * (1.0 + 2.0 * _Vary.x * patches);

  vec3 matte = color * (1.0 - _Metallic), gloss = mix(vec3(0.04), color, _Metallic);
  float rough = max(1.0 - _Smoothness, 0.04);
  vec3 sun = sunColor.rgb * SunAt(place, vec3(0.0, 1.0, 0.0));
  vec3 light = AmbientFrom(normal) * matte * _SoftShare.rgb;
#ifdef QUICK
  light += sun * max(dot(normal, sunDirection.xyz), 0.0) * matte;
  light += LampsOn(place, normal, toEye, matte, vec3(0.0), rough);
#else
  light += Reflected(sun, sunDirection.xyz, normal, toEye, matte, gloss, rough);
  light += LampsOn(place, normal, toEye, matte, gloss, rough);
#endif
#ifdef HAS_Sky
  float clear = clamp((_Smoothness - 0.3) * 10.0, 0.0, 1.0);
  float share = (0.04 + 0.96 * exp2(-9.28 * max(dot(normal, toEye), 0.0))) * _Smoothness * _Smoothness * clear;
  share = max(share, _QueltReflect * 0.9);
  vec3 mirrored = reflect(-toEye, normal);
  mirrored.y = abs(mirrored.y);
  mirrored.xz = vec2(_SkyTurn.x * mirrored.x + _SkyTurn.y * mirrored.z, _SkyTurn.x * mirrored.z - _SkyTurn.y * mirrored.x);
  light = mix(light, textureLod(_Sky, mirrored, 9.0 * (1.0 - max(_Smoothness, _QueltReflect))).rgb * _SkyTurn.z, share);
#endif

  // Who stands high sees further, or the haze would be a broad band below the hills.
  float hazy = away / max((eye.y - place.y) / 3.0, 1.0);
  float left = (1.0 - FogAt(place)) * exp2(-hazy / 70.0) * (1.0 - smoothstep(0.3, 0.95, hazy / 400.0));
  left *= 1.0 - smoothstep(0.6, 1.0, distance(place.xz, _Ends.xy) / _Ends.z);
  return vec4(ShowFar(mix(fog.rgb, light, left)), 1.0);
}
#endif
