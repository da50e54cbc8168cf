// What fills a vessel: its mesh cut between two planes. Where one looks in from above, the back of the mesh stands
// for the surface. Clear water shows by its sides and by the bright line of its surface. A cloud makes it denser
// towards its own colour.
#property vector _TopPoint 0 1000 0 0
#property vector _TopNormal 0 1 0 0
#property vector _BottomPoint 0 -1000 0 0
#property vector _BottomNormal 0 1 0 0
#property color _Color 0.6 0.8 1 0.6 main
#property color _TopColor 0.7 0.85 1 0.75
#property color _CloudColor 1 1 1 1
#property float _Cloud 0
#pass Back blend alpha faces back
#pass Front blend alpha faces front
#queue 3000
#include plain

#ifdef FRAGMENT
vec4 Fragment() {
  vec3 place = placed.xyz;
  float deep = dot(_TopPoint.xyz - place, _TopNormal.xyz);
  if (deep < 0.0 || dot(place - _BottomPoint.xyz, _BottomNormal.xyz) < 0.0) discard;
  float line = 1.0 - smoothstep(0.3, 1.0, deep / max(0.0012, 1.5 * fwidth(deep)));
#ifdef PASS_Back
  bool surface = dot(eye.xyz - _TopPoint.xyz, _TopNormal.xyz) > 0.0;
  vec4 color = surface ? _TopColor : _Color;
#else
  vec4 color = _Color;
#endif
  color = mix(color, vec4(_CloudColor.rgb, max(color.a, _CloudColor.a)), _Cloud);
  color = mix(color, vec4(mix(color.rgb, vec3(1.0), 0.55), max(color.a, 0.8)), 0.75 * line);
  return vec4(ShowPlain(color.rgb, place), color.a);
}
#endif
