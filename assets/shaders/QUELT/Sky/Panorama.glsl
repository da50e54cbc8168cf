// A picture on the inside of a sphere, which may stand turned.
#property color _BaseColor 1 1 1 1 main
#property texture _MainTex white main
#pass Main faces both

VARYING vec3 way;

#ifdef VERTEX
vec3 Vertex() {
  way = cornerPlace;
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
#include around
vec4 Fragment() { return vec4(textureLod(_MainTex, PlaceAround(normalize(way), 0.0), 0.0).rgb * _BaseColor.rgb, 1.0); }
#endif
