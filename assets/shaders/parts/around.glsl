// A picture twice as wide as high, wrapped around the viewer. Its middle lies ahead.
vec2 PlaceAround(vec3 way, float turned) {
  return vec2(fract(atan(way.x, way.z) / 6.2831853 + 0.5 - turned / 360.0), asin(clamp(way.y, -1.0, 1.0)) / 3.1415927 + 0.5);
}
