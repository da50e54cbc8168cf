// What fills a vessel: its mesh cut between two planes. The corners of its upper end sink to the surface, as far as
// their `cornerUv.x` lets them; `y` is how far they are from the rim, `z` 1 for the surface itself. Clear water shows by
// the bright line around its surface. A cloud has its own colour: billows that grow down from the surface, and sink.
#property vector _TopPoint 0 1000 0 0
#property vector _TopNormal 0 1 0 0
#property vector _BottomPoint 0 -1000 0 0
#property vector _BottomNormal 0 1 0 0
#property color _Color 0.6 0.8 1 0.6 main
#property color _TopColor 0.7 0.85 1 0.75
#property color _CloudColor 1 1 1 1
#property float _Cloud 0
#property float _CloudGrown 1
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
// About -1.5 to 1.5, in lumps of a centimetre.
float Billows(vec3 place) {
  vec3 at = place * 190.0 + vec3(0.0, 1.2 * clock.x, 0.0), fine = at.zxy * 2.1 + 1.3;
  return dot(sin(at), cos(at.yzx)) + 0.4 * dot(sin(fine), cos(fine.yzx));
}

vec4 Clouded(vec4 color) {
  vec3 way = normalize(placed.xyz - eye.xyz) * 0.005;
  float first = Billows(placed.xyz), deeper = Billows(placed.xyz + way), deepest = Billows(placed.xyz + 2.0 * way);
  float high = cut.y / max(cut.x + cut.y, 0.0001);
  float reached = smoothstep(0.0, 0.3, high + 1.4 * _CloudGrown - 1.05 + 0.08 * first);
  vec3 lumps = max(vec3(first, deeper, deepest) + 0.5, 0.0);
  float thick = -log(max(1.0 - _Cloud, 0.001)) * reached * (0.3 + 2.0 * dot(lumps, vec3(1.0)));
  vec3 lit = _CloudColor.rgb * (0.94 + 0.07 * first);
  return mix(color, vec4(min(lit, 1.0), max(color.a, _CloudColor.a)), 1.0 - exp(-thick));
}

vec4 Fragment() {
  if (cut.x < -0.0003 || cut.y < 0.0) discard;
  vec4 color = cut.w > 0.5 ? _TopColor : _Color;
  if (_Cloud > 0.0) color = Clouded(color);
  float line = clamp(1.4 - 1.4 * cut.z, 0.0, 0.75);
  color = mix(color, vec4(mix(color.rgb, vec3(1.0), 0.55), max(color.a, 0.8)), line);
  return vec4(ShowPlain(color.rgb, placed.xyz), color.a);
}
#endif
