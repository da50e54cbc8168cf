// A picture as encoders want it: its rows of brightness from the top down, then half as many of colour, two bytes for
// each four pixels. BT.709, brightness from 16 to 235. Four bytes go into each pixel of the target, whose lowest row is
// the first.
#property texture _MainTex black main
#property vector _Size
#include plain

#ifdef FRAGMENT
vec3 At(float column, float row) { return texture(_MainTex, vec2(column / _Size.x, 1.0 - row / _Size.y)).rgb; }
float Light(float column, float row) {
  return 16.0 / 255.0 + dot(At(column + 0.5, row + 0.5), vec3(0.18259, 0.61423, 0.06201));
}
vec2 Tint(float column, float row) {  // of four pixels, between which this place lies
  vec3 color = At(column + 1.0, row + 1.0);
  return 128.0 / 255.0 +
         vec2(dot(color, vec3(-0.10064, -0.33857, 0.43922)), dot(color, vec3(0.43922, -0.39894, -0.04027)));
}
vec4 Fragment() {
  float row = floor(uv.y * _Size.y * 1.5), column = floor(uv.x * _Size.x / 4.0) * 4.0;
  if (row < _Size.y) {
    return vec4(Light(column, row), Light(column + 1.0, row), Light(column + 2.0, row), Light(column + 3.0, row));
  }
  row = (row - _Size.y) * 2.0;
  return vec4(Tint(column, row), Tint(column + 2.0, row));
}
#endif
