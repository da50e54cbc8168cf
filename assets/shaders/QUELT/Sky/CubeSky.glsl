// A cube as sky. Half of white leaves its colours as they are. With `_Light` it holds linear light, else what is shown.
#property color _Tint 0.5 0.5 0.5 0.5 main
#property cube _Tex
#property float _Exposure 1
#property float _Rotation 0
#property float _Blur 0
#property float _Levels 8
#property float _Light 0
#pass Main write off faces both
#queue 2500
#include sky

#ifdef FRAGMENT
vec4 Fragment() {
  vec3 way = normalize(placed.xyz - eye.xyz);
  float angle = radians(_Rotation), c = cos(angle), s = sin(angle);
  way.xz = vec2(c * way.x + s * way.z, c * way.z - s * way.x);
  vec3 color = _Blur > 0.0 ? textureLod(_Tex, way, _Blur * _Levels).rgb : texture(_Tex, way).rgb;
  if (_Light > 0.0) return vec4(ShowFar(color * ToLight(_Tint.rgb * 2.0) * _Exposure), 1.0);
  return vec4(ShowPlain(color * _Tint.rgb * 2.0 * _Exposure, eye.xyz), 1.0);
}
#endif
