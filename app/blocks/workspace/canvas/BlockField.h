#pragma once
#include <functional>

#include "app/blocks/language/BlockDefinition.h"
#include "app/blocks/workspace/look/BlockWord.h"
#include "base/PerRun.h"

class BlockView;
class Box;
struct BlockSlot;

// With it a field draws itself: everything but pictures.
struct BlockPen {
  Brush& brush;
  Color block;  // the colour of the block that the field is on

  void Pill(const Rect& area, const Color& color) const;
  void Edge(const Rect& area, const Color& color, float thickness = 2) const;
  void Word(const BlockWord::Shared& word, Vector2 leftMiddle, const Color& color) const;
  void Icon(std::string_view name, Vector2 middle, float size, const Color& color) const;
};

// Where one types or picks something on a block. A special one is a small class that says what it suits:
//
//   class ColourField final : public ChoiceField {
//    public:
//     using ChoiceField::ChoiceField;
//     static bool Suits(const BlockDefinition&, const ParameterDefinition& asked) { ... }
//     void Press() override { ... Choose("#FF0000"); }
//   };
//   start.Loaded([] { BlockFields::Add<ColourField>(); });
class BlockField : public Object {
 public:
  BlockField(BlockView& block, BlockSlot& input) : block_(block), input_(input) {}

  virtual std::string First() const { return {}; }  // what a new block begins with, if it names nothing
  virtual std::string Shown() const;                // its value, as people read it
  virtual float Width() const = 0;                  // in units; all are equally high
  virtual void Paint(const BlockPen& pen, const Rect& area) const = 0;
  virtual void Press() {}                                 // it was clicked or tapped
  virtual std::string_view Beside() const { return {}; }  // the icon of a button behind it
  virtual void PressBeside() {}
  virtual std::string Fitting() const;  // its value, or another where that isn't to be had any more
  virtual std::string Below(const BlockDefinition& event) const;  // what a new block begins with in a script of that
  virtual bool IsTyped() const { return false; }                  // Tab comes here

  BlockView& block() const { return block_; }
  BlockSlot& input() const { return input_; }
  const std::string& value() const;
  void Choose(const std::string& value);  // as a person: can be undone, and others hear of it
  const std::string& Lately() const;      // what was last chosen from its list, on any block
  Box& Cover() const;                     // a box that lies over it, for what opens beside it

 private:
  BlockView& block_;
  BlockSlot& input_;
};

class BlockFields {
 public:
  using Maker = std::function<Own<BlockField>(BlockView&, BlockSlot&)>;
  using Test = bool (*)(const BlockDefinition&, const ParameterDefinition&);
  template <class T>
  static void Add() {
    kinds->push_back({&T::Suits, [](BlockView& block, BlockSlot& input) { return Make<T>(block, input); }});
  }
  static Own<BlockField> For(BlockView& block, BlockSlot& input);  // of the kind added last that suits

 private:
  struct Kind {
    Test suits;
    Maker make;
  };
  static inline PerRun<std::vector<Kind>> kinds;
};
