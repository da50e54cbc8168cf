#property texture _LeftTex black main
#property texture _RightTex black
#property vector _LeftEye 0 0 0 0
#property vector _RightEye 0 0 0 0
#property vector _LeftAcross 0 0 0 0
#property vector _LeftUp 0 0 0 0
#property vector _LeftDeep 0 0 0 1
#property vector _RightAcross 0 0 0 0
#property vector _RightUp 0 0 0 0
#property vector _RightDeep 0 0 0 1
#property float _FlipY 0
#include plain

// What each eye sees in the glass was drawn from behind it. `Across`, `Up` and `Deep` lead from the world to a place in
// that picture, also if the eye has moved since.
#ifdef FRAGMENT
vec2 At(vec4 across, vec4 up, vec4 deep) {
  vec4 place = vec4(placed.xyz, 1.0);
  vec2 at = vec2(dot(across, place), dot(up, place)) / dot(deep, place) * 0.5 + 0.5;
  return vec2(at.x, mix(at.y, 1.0 - at.y, _FlipY));
}
vec4 Fragment() {
#ifdef HAS_RightTex
  if (distance(eye.xyz, _RightEye.xyz) < distance(eye.xyz, _LeftEye.xyz))
    return vec4(texture(_RightTex, At(_RightAcross, _RightUp, _RightDeep)).rgb, 1.0);
#endif
#ifdef HAS_LeftTex
  return vec4(texture(_LeftTex, At(_LeftAcross, _LeftUp, _LeftDeep)).rgb, 1.0);
#else
  return vec4(0.0, 0.0, 0.0, 1.0);
#endif
}
#endif
