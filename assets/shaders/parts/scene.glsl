// What every surface can read: the camera, the lights, and the values of its own draw.
layout(std140) uniform Camera {
  mat4 toClip;
  mat4 toSun;       // into the sun's shadow map, 0 to 1
  vec4 eye;         // w: 0 for a flat projection
  vec4 facing;      // where the camera looks
  vec4 picture;     // width, height, and one by each
  vec4 clock;       // seconds of game time, of real time
  vec4 fog;         // linear colour, density
  vec4 tone;        // exposure, scale, share by channel, on
  vec4 curve;
  vec4 curveEnd;    // the fifth number; the size of a texel of the shadow map
};
layout(std140) uniform Lights {
  vec4 sunDirection;  // towards it; w: how dark its shadow is
  vec4 sunColor;      // w: the number of lamps
  vec4 lamps[24];     // three each: place and 1 / range; colour; direction, and how the cone ends
};
layout(std140) uniform Ambient {
  vec4 ambient[9];
  vec4 probePlace;     // w: how strong
  vec4 probeLow;       // the box it serves; w: whether its sides are what it sees
  vec4 probeHigh;      // w: its smallest copy
};
layout(std140) uniform Instances { vec4 instanceData[MOST_VECTORS]; };

int instance;            // where this one's values begin
VARYING vec4 placed;     // the place in the world, and the instance: few values travel faster

#ifdef VERTEX
layout(location = 0) in vec3 cornerPlace;
layout(location = 1) in vec3 cornerNormal;
layout(location = 2) in vec4 cornerTangent;
layout(location = 3) in vec4 cornerColor;
layout(location = 4) in vec4 cornerUv;
layout(location = 5) in vec4 cornerUv1;
layout(location = 8) in vec4 cornerUv2;
layout(location = 9) in vec4 cornerUv3;

#ifdef SKINNED
layout(location = 6) in uvec4 cornerJoints;
layout(location = 7) in vec4 cornerWeights;
layout(std140) uniform Bones { vec4 bones[MOST_VECTORS]; };
vec4 BoneRow(int row) {
  ivec4 at = ivec4(cornerJoints) * 3 + row;
  return bones[at.x] * cornerWeights.x + bones[at.y] * cornerWeights.y + bones[at.z] * cornerWeights.z +
         bones[at.w] * cornerWeights.w;
}
#define WORLD_ROW(row) BoneRow(row)
#else
#define WORLD_ROW(row) instanceData[instance + row]
#endif

vec3 ToWorld(vec3 place) {
  vec4 p = vec4(place, 1.0);
  return vec3(dot(WORLD_ROW(0), p), dot(WORLD_ROW(1), p), dot(WORLD_ROW(2), p));
}
vec3 TurnToWorld(vec3 direction) {
  return vec3(dot(WORLD_ROW(0).xyz, direction), dot(WORLD_ROW(1).xyz, direction), dot(WORLD_ROW(2).xyz, direction));
}
// Of any length. Where axes are stretched differently, a normal turns another way than the surface.
vec3 NormalToWorld(vec3 normal) {
#ifdef STRETCHED
  vec3 a = WORLD_ROW(0).xyz, b = WORLD_ROW(1).xyz, c = WORLD_ROW(2).xyz;
  float side = dot(a, cross(b, c)) < 0.0 ? -1.0 : 1.0;
  return side * vec3(dot(cross(b, c), normal), dot(cross(c, a), normal), dot(cross(a, b), normal));
#else
  return TurnToWorld(normal);
#endif
}
#endif

// Display values and linear light: close enough that no eye and hardly an 8-bit value tells.
vec3 ToLight(vec3 shown) { return shown * (shown * (shown * 0.305306011 + 0.682171111) + 0.012522878); }
vec3 ToShown(vec3 light) {
#ifdef QUICK  // off by two in a hundred at most, in the dark
  return 1.13897881 * sqrt(max(light, 0.0)) - 0.13923976 * light;
#endif
  vec3 a = sqrt(max(light, 0.0)), b = sqrt(a), c = sqrt(b);
  return max(0.662002687 * a + 0.684122060 * b - 0.323583601 * c - 0.0225411470 * light, 0.0);
}

#ifdef FRAGMENT
float FogAt(vec3 place) {
  float depth = fog.w * distance(place, eye.xyz);
  return 1.0 - exp(-depth * depth);
}
vec4 Tone(vec4 x) { return x * (curve.x * x + curve.y) / (x * (curve.z * x + curve.w) + curveEnd.x); }
// Linear light as the display shows it.
vec3 ShowFar(vec3 light) {
#ifndef LINEAR  // or somebody goes on computing with it
#ifdef QUICK
  vec4 plain = Tone(vec4(light * (tone.x * tone.y), 1.0));
  light = ToShown(mix(light, plain.rgb, tone.w));
  return light + (fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5) / 255.0;
#endif
  vec3 exposed = light * tone.x;
  float bright = max(dot(exposed, vec3(0.2126, 0.7152, 0.0722)), 1e-4);
  vec4 shown = Tone(vec4(exposed, bright) * tone.y);
  exposed = mix(exposed * (shown.w / bright), shown.rgb, tone.z);
  // Half a step of noise, or large even surfaces show bands.
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  light = ToShown(mix(light, exposed, tone.w)) + (noise - 0.5) / 255.0;
#endif
  return light;
}
// The same behind the fog that lies before it.
vec3 Show(vec3 light, vec3 place) {
#ifdef FOGGY
  light = mix(light, fog.rgb, FogAt(place));
#endif
  return ShowFar(light);
}
// The same for colours that are display values already: only fog can change them.
vec3 ShowPlain(vec3 shown, vec3 place) {
#ifdef FOGGY
  shown = mix(shown, ToShown(fog.rgb), FogAt(place));
#endif
#ifdef LINEAR
  shown = ToLight(shown);
#endif
  return shown;
}
#endif
