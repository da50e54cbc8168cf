#pragma once
#include "app/space/elements/ElementReach.h"
#include "base/Math.h"
#include "base/data/Record.h"

class RuntimeMadeObject;

// What the inspector sets of an element: how it is shown, heard, grabbed and lit. It travels and is kept as the text of
// a JSON object, in which features keep blocks of their own beside it.
struct QueltElementProps {
  // ---- pictures, panoramas and the sky
  std::string mode = "flat";  // "flat", "sphere" around the viewer, "sky"
  std::string tint;
  float exposure = 1, turn = 0, blur = 0;
  // ---- texts
  float size = 0;  // of their letters; 0 leaves them as they are
  std::string colour;
  // ---- pictures
  std::string frame;  // "16:9", "9:16", "1:1"; empty: as the picture is
  std::string fit =
      "fill";  // "fill" is cut to the frame, "fit" is whole, "plate" as well, on a plate of the frame's shape
  bool grow = true;
  int drawOrder = 0;
  // ---- media
  float reach = ElementReach::Usual;  // metres from which a click counts
  bool buttons = true, clickPlay = false;
  float volume = 1;
  bool spatial = false;
  float range = 30;               // where sound in space has faded out
  std::string audience = "room";  // "me", "room" now, "later": also those who come later
  int doc = 0, page = 1;
  std::string pagesFor = "later", turners = "all";
  float lightRange = 0;
  // ---- what can be touched
  int hullRampDir = 0;
  std::string hull;  // "box", "sphere", "capsule", "ramp", "exact"; empty: as built
  float hullCx = 0, hullCy = 0, hullCz = 0, hullSx = 0, hullSy = 0, hullSz = 0;
  bool hasPivot = false;
  float pivotX = 0, pivotY = 0, pivotZ = 0;
  bool locked = false;
  int lockedAxes = 0;
  float holdFrom = 3, grabRadius = 0.15f;
  float returnAfter = -1;  // seconds; below 0: never
  bool drops = false;      // onto what is below, once somebody lets go of it
  bool teleportable = false, fullDetail = false, fixedFacing = false;
  // ---- the plate behind texts
  bool plate = false;
  std::string useWith;
  std::string plateColour = "#141A24E6";
  float plateRound = 0.25f;
  bool plateFits = true;
  float platePad = 0.08f, plateWidth = 1.2f, plateHeight = 0.5f;
  bool own = false;  // everybody has one of their own
  bool spawnpoint = false;
  // ---- paint and surface
  bool painted = false;
  std::string paint;
  bool surfaced = false;
  float gloss = 0.5f, metal = 0, reflect = 0;
  std::string surface, surfacePicture;
  float surfaceTile = 0, surfaceTileY = 0;
  bool surfaceFlowOn = true;
  float surfaceFlow = -1, surfaceFlowDir = 30, surfaceRipple = -1;
  std::string surfaceTint;
  // ---- lights
  bool lightOff = false;
  float lightSoft = 0.3f;
  bool lightRandom = false;
  float lightRandomEvery = 1;

  FIELDS(mode, tint, exposure, turn, blur, size, colour, frame, fit, grow, drawOrder, reach, buttons, clickPlay, volume,
         spatial, range, audience, doc, page, pagesFor, turners, lightRange, hullRampDir, hull, hullCx, hullCy, hullCz,
         hullSx, hullSy, hullSz, hasPivot, pivotX, pivotY, pivotZ, locked, lockedAxes, holdFrom, grabRadius,
         returnAfter, drops, teleportable, fullDetail, fixedFacing, plate, useWith, plateColour, plateRound, plateFits,
         platePad, plateWidth, plateHeight, own, spawnpoint, painted, paint, surfaced, gloss, metal, reflect, surface,
         surfacePicture, surfaceTile, surfaceTileY, surfaceFlowOn, surfaceFlow, surfaceFlowDir, surfaceRipple,
         surfaceTint, lightOff, lightSoft, lightRandom, lightRandomEvery)

  static QueltElementProps Read(std::string_view properties);  // the defaults, where any of it makes no sense
  std::string Write() const;                                   // empty when all of it is as usual
  bool IsOrdinary() const;
  QueltElementProps Copy() const { return *this; }
  void ResetPlate();

  bool IsSky() const { return mode == "sky"; }
  bool IsSphere() const { return mode == "sphere"; }
  bool IsFlat() const { return !IsSky() && !IsSphere(); }
  bool HullSized() const { return std::max({hullSx, hullSy, hullSz}) > 0.0001f; }
  static std::string ShapeOf(std::string_view hull) { return std::string(hull == "mesh" ? "exact" : hull); }

  // Colours are texts as the web writes them.
  static Color Read(std::string_view colour, const Color& fallback);
  static std::string Written(const Color& colour);
  Color PlateTint() const;
  Color Paint() const { return Read(paint, {1, 1, 1}); }
  void SetPaint(const Color& colour) {
    paint = Written(colour);
    painted = true;
  }
  Color Tint() const { return Read(tint, {1, 1, 1}); }
  void SetTint(const Color& colour) { tint = Written(colour); }
  Color Words() const { return Read(colour, {1, 1, 1}); }
  void SetWords(const Color& words) { colour = Written(words); }
  Vector3 Pivot() const { return {pivotX, pivotY, pivotZ}; }
  void SetPivot(Vector3 pivot) {
    pivotX = pivot.x;
    pivotY = pivot.y;
    pivotZ = pivot.z;
    hasPivot = true;
  }

  static std::string Surrounding();  // of a new panorama
  static std::string Sun();          // of a new sky
  static bool IsTeleportable(const RuntimeMadeObject* element);
};
