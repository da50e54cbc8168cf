// A cube's light by latitude and longitude: 32 columns, 16 rows, and a column that tells the rows apart.
#property cube _Cube
#property float _Lod 2
#property float _Range 8
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  float column = floor(uv.x * 33.0), row = floor(uv.y * 16.0), down = (row + 0.5) / 16.0;
  if (column > 31.5) return vec4(down, 0.0, 0.0, 1.0);
  float high = down * 3.1415927, around = (column + 0.5) / 32.0 * 6.2831853;
  vec3 way = vec3(sin(high) * cos(around), cos(high), sin(high) * sin(around));
  vec3 light = textureLod(_Cube, way, _Lod).rgb / _Range;
  // The alpha first, rounded up, so that the colours keep their steps.
  float most = clamp(max(max(light.r, light.g), max(light.b, 1e-5)), 0.0, 1.0);
  most = ceil(most * 255.0) / 255.0;
  return vec4(min(light / most, 1.0), most);
}
#endif
