#property color _Tint 1 1 1 1 main
#property texture _MainTex white main
#property float _Exposure 1
#property float _Rotation 0
#property float _Blur 0
#property float _Levels 8
#pass Main write off faces both
#queue 2500
#include sky

#ifdef FRAGMENT
#include around
vec4 Fragment() {
  vec3 way = normalize(placed.xyz - eye.xyz);
  // The level is named, or a seam would show where the picture meets itself.
  vec2 size = vec2(textureSize(_MainTex, 0));
  float sharp = log2(max(size.x * picture.w / 3.0, 1.0));
  vec3 color = textureLod(_MainTex, PlaceAround(way, _Rotation), max(_Blur * _Levels, min(sharp, 1.0))).rgb;
  return vec4(color * _Tint.rgb * _Exposure, 1.0);
}
#endif
