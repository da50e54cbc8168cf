// A band with round ends and soft edges, in texels. An eraser brings back the paper below the ink.
uniform vec2 size;        // of the board's picture
uniform sampler2D paper;  // as large as that, or a single colour
flat VARYING vec4 band;
flat VARYING vec4 color;
flat VARYING float reach;

#ifdef VERTEX
layout(location = 0) in vec2 place;
layout(location = 1) in vec4 ends;
layout(location = 2) in float radius;
layout(location = 3) in vec4 ink;
void main() {
  band = ends, color = ink, reach = radius;
  gl_Position = vec4(place / size * 2.0 - 1.0, 0.0, 1.0);
}
#endif

#ifdef FRAGMENT
OUTPUT vec4 result;
void main() {
  vec2 way = band.zw - band.xy, from = gl_FragCoord.xy - band.xy;
  float share = clamp(dot(from, way) / max(dot(way, way), 1e-6), 0.0, 1.0);
  float inside = clamp(reach + 0.5 - length(from - way * share), 0.0, 1.0);
  if (inside <= 0.0) discard;
  vec3 under = color.a > 0.0 ? color.rgb : textureLod(paper, gl_FragCoord.xy / size, 0.0).rgb;
  result = vec4(under, inside);
}
#endif
