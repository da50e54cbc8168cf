// What fills a vessel: its mesh cut between two planes. The corners of its upper end sink to the surface, as far as
// their `cornerUv.x` lets them; `y` is how far they are from the rim, `z` 1 for the surface itself. Clear water shows by
// the bright line around its surface. A cloud makes it denser towards its own colour.
#property vector _TopPoint 0 1000 0 0
#property vector _TopNormal 0 1 0 0
#property vector _BottomPoint 0 -1000 0 0
#property vector _BottomNormal 0 1 0 0
#property color _Color 0.6 0.8 1 0.6 main
#property color _TopColor 0.7 0.85 1 0.75
#property color _CloudColor 1 1 1 1
#property float _Cloud 0
#pass Front blend alpha faces front
#queue 3000
VARYING vec4 cut;  // below the surface, above the ground, widths of the line from the edge; 1 on the surface

#ifdef VERTEX
vec3 Vertex() {
  vec3 place = ToWorld(cornerPlace), axis = TurnToWorld(vec3(0.0, 1.0, 0.0));
  float deep = dot(_TopPoint.xyz - place, _TopNormal.xyz);
  if (deep < 0.0 && cornerUv.x > 0.0) {
    float scale = length(axis), steep = max(dot(axis, _TopNormal.xyz) / scale, 0.2);
    place -= axis / scale * min(-deep / steep, cornerUv.x * scale);
    deep = dot(_TopPoint.xyz - place, _TopNormal.xyz);
  }
  float line = 0.0008 + 0.0013 * distance(eye.xyz, place);
  cut = vec4(deep, dot(place - _BottomPoint.xyz, _BottomNormal.xyz), mix(deep, cornerUv.y, cornerUv.z) / line, cornerUv.z);
  return place;
}
#endif

#ifdef FRAGMENT
vec4 Fragment() {
  if (cut.x < -0.0003 || cut.y < 0.0) discard;
  vec4 color = cut.w > 0.5 ? _TopColor : _Color;
  color = mix(color, vec4(_CloudColor.rgb, max(color.a, _CloudColor.a)), _Cloud);
  float line = clamp(1.4 - 1.4 * cut.z, 0.0, 0.75);
  color = mix(color, vec4(mix(color.rgb, vec3(1.0), 0.55), max(color.a, 0.8)), line);
  return vec4(ShowPlain(color.rgb, placed.xyz), color.a);
}
#endif
