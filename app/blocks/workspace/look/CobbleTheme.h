#pragma once
#include "app/interface/kit/QueltTheme.h"

// The colours and lengths of the block editor. Colours are those of the theme in use at the moment they are asked for;
// lengths are in units of the editor's canvas.
struct CobbleTheme {
  static const Quelt::UI::QueltTheme::Palette& P();

  static Color WorkspaceBg() { return P().surfaceSunken; }
  static Color WorkspaceDot() { return Mix(P().surfaceSunken, P().borderStrong, 0.72f); }
  static Color TextPrimary() { return P().textPrimary; }
  static Color TextOnField() { return P().background; }
  static Color Accent() { return P().accent; }
  static Color CommentBg() { return Mix(P().surface, P().warning, 0.14f); }
  static Color CommentBorder() { return Mix(P().border, P().warning, 0.45f); }
  static Color CommentText() { return Mix(P().textPrimary, P().warning, 0.35f); }
  static constexpr Color TextOnBlock{1, 1, 1}, FieldBg{1, 1, 1}, GhostFill{1, 1, 1, 0.16f}, GhostStroke{1, 1, 1, 0.38f},
      DropShadow{0, 0, 0, 0.18f};

  static Color Mix(const Color& a, const Color& b, float t);  // keeps the first one's alpha
  static Color Lighten(const Color& c, float t);
  static Color Scale(const Color& c, float f) { return {c.r * f, c.g * f, c.b * f, c.a}; }
  static Color Secondary(const Color& primary) { return Scale(primary, 0.87f); }  // of fields in which one picks
  static Color Tertiary(const Color& primary) { return Scale(primary, 0.76f); }   // of outlines and empty slots

  static constexpr float CornerRadius = 5, Outline = 2;
  static constexpr float NotchX = 15, NotchW = 40, NotchDepth = 10, NotchRamp = 8.75f;
  static constexpr float BlockMinHeight = 60, BlockPadX = 11.25f, BlockPadY = 8.75f, BlockItemSpacing = 7.5f,
                         BlockRowSpacing = 5, BlockMaxWidth = 775, BlockMinWidth = 90;
  static constexpr float ArmWidth = 20, BottomBarHeight = 30, SubstackMinHeight = 30, SubstackMinWidth = 140;
  static constexpr float HatWidth = 120, HatRise = 21.25f;
  static constexpr float FieldHeight = 36.25f, FieldMinWidth = 42.5f, TextMaxWidth = 495, DropdownMinWidth = 59.5f,
                         DropdownMaxWidth = 225, FieldPadX = 10, DropdownArrow = 13.75f, PickerSize = 24;
  static constexpr float ReporterPadX = 12, ReporterPadY = 4, ReporterRadius = 18.125f;
  static constexpr float BooleanPoint = 15, BooleanHeight = 31.25f, BooleanSlotWidth = 55.5f;
  static constexpr float FontBlock = 16.875f, FontField = 15.625f;
  static float FontSmall();  // phones have none that is smaller than that of fields
  static constexpr float ToolbarHeight = 65, PaletteWidth = 312.5f, PagesWidth = 340;
  static constexpr float CommentGap = 20, CommentWidth = 210, CommentPad = 8;
  static constexpr float SnapRadius = 42.5f, SnapRadiusY = 55, SocketSnapRadius = 35;
};
