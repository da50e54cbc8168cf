// A ground laid over a thing from all sides, whatever texture places the thing has. The tiling of the picture says how
// often it repeats in a metre.
#property light _BaseColor 1 1 1 1 main
#property texture _BaseMap white main
#property texture _BumpMap flat
#property float _Smoothness 0.5
#property float _Metallic 0
#property float _BumpScale 1
#property float _QueltReflect 0
#include light

VARYING vec3 along;   // in metres along the thing's own axes
VARYING vec3 normal;  // in the world
VARYING vec3 sides;   // the same along its own axes, in metres: a flat pond is all top

#ifdef VERTEX
vec3 Vertex() {
#ifdef SKINNED
  vec3 size = vec3(1.0);
#else
  vec3 size = vec3(length(vec3(instanceData[instance].x, instanceData[instance + 1].x, instanceData[instance + 2].x)),
                   length(vec3(instanceData[instance].y, instanceData[instance + 1].y, instanceData[instance + 2].y)),
                   length(vec3(instanceData[instance].z, instanceData[instance + 1].z, instanceData[instance + 2].z)));
#endif
  along = cornerPlace * size;
  sides = normalize(cornerNormal / max(size, vec3(1e-4)));
  normal = NormalToWorld(cornerNormal);
  return ToWorld(cornerPlace);
}
#endif

#ifdef FRAGMENT
vec2 Place(vec2 metres) { return metres * _BaseMap_ST.xy + _BaseMap_ST.zw; }

vec4 Fragment() {
  vec3 share = pow(abs(normalize(sides)), vec3(6.0));
  share /= share.x + share.y + share.z;
  vec2 x = Place(along.zy), y = Place(along.xz), z = Place(along.xy);
  vec3 color = texture(_BaseMap, x).rgb * share.x + texture(_BaseMap, y).rgb * share.y + texture(_BaseMap, z).rgb * share.z;
  vec3 place = placed.xyz;
  Surface s = Surface(place, normalize(normal), ToLight(color) * _BaseColor.rgb, _Metallic, _Smoothness);
#ifdef HAS_BumpMap
  vec2 bx = texture(_BumpMap, x).xy * 2.0 - 1.0, by = texture(_BumpMap, y).xy * 2.0 - 1.0, bz = texture(_BumpMap, z).xy * 2.0 - 1.0;
  vec3 bump = vec3(0.0, bx.y, bx.x) * share.x + vec3(by.x, 0.0, by.y) * share.y + vec3(bz.x, bz.y, 0.0) * share.z;
  s.normal = normalize(s.normal + bump * _BumpScale);
#endif
  if (!gl_FrontFacing) s.normal = -s.normal;
  return vec4(Show(Lit(s, _QueltReflect), place), 1.0);
}
#endif
