#property texture _LeftTex black main
#property texture _RightTex black
#property vector _LeftEye 0 0 0 0
#property vector _RightEye 0 0 0 0
#property float _FlipY 0
#include plain

// What each eye sees in the glass was drawn from behind it, at the same place of its picture.
#ifdef FRAGMENT
vec4 Fragment() {
  vec2 at = gl_FragCoord.xy * picture.zw;
  at.y = mix(at.y, 1.0 - at.y, _FlipY);
#ifdef HAS_RightTex
  if (distance(eye.xyz, _RightEye.xyz) < distance(eye.xyz, _LeftEye.xyz)) return vec4(texture(_RightTex, at).rgb, 1.0);
#endif
#ifdef HAS_LeftTex
  return vec4(texture(_LeftTex, at).rgb, 1.0);
#else
  return vec4(0.0, 0.0, 0.0, 1.0);
#endif
}
#endif
