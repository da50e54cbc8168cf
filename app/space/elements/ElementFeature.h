#pragma once
#include "app/network/NetView.h"
#include "base/data/Record.h"

class RuntimeMadeObject;

// What all features of elements have in common. Yours derives from `ElementFeature<Block>`.
class ElementFeatureBase : public Component {
 public:
  RuntimeMadeObject& element() const;
  const std::string& kind() const { return kind_; }  // the name of its block
  // The words that carry it only mark a place, for the makers of the space: they are never read there.
  virtual bool HidesWords() const { return false; }
  // The element is nothing else: it can't become a door, a seat or a control as well.
  virtual bool StandsAlone() const { return false; }
  // People carry the element away, so it can't become a thing that stays; and the other way round.
  virtual bool IsCarried() const { return false; }
  virtual bool IsFixed() const { return false; }
  // The name that its block keeps; none where it goes by that of the element.
  virtual const std::string* OwnName() const { return nullptr; }
  // Takes its block away, for everybody, and with it the feature.
  void Remove() { Tell(nullptr); }

 protected:
  // Its block came, or somebody changed it, here or elsewhere. First told after `OnCreate`.
  virtual void OnBlock() {}
  // Lets everybody in the room call the method by this name: `Answer("RPC_Door_Knock", &Door::Knock)`.
  template <class T, class... Parameters>
  void Answer(std::string name, void (T::*method)(Parameters...)) {
    if (auto* view = node().Get<NetView>()) view->view().calls.Add(std::move(name), static_cast<T*>(this), method);
  }
  void Tell(Json block);
  // A block that was replaced. Whoever is reading it may go on until the frame ends.
  static void KeepForThisFrame(std::shared_ptr<const void> block);

 private:
  friend class QueltRecords;
  friend class FeatureWaker;
  virtual std::string Read(const Json& block) = 0;  // why it can't be read; mostly empty
  void Take(std::shared_ptr<const Json> block);
  void SayBlock();

  std::string kind_;
  std::shared_ptr<const Json> tree_;  // a part of the element's properties
  bool told_ = false;
};

// Keeps data with an element and acts on it. While the element's properties hold a block of its kind, the feature
// stands on the element; nobody else adds or removes it:
//
//   struct DoorBlock { float opens = 90; FIELDS(opens) };
//   class Door final : public ElementFeature<DoorBlock> { void OnBlock() override; };
//   start.Loaded([] { QueltRecords::Add<Door>("door"); });
template <class Block>
class ElementFeature : public ElementFeatureBase {
 public:
  // Holds until the frame ends, also when somebody changes it. `QueltRecords::Change` changes it.
  const Block& block() const { return *block_; }

 private:
  std::string Read(const Json& tree) final {
    Reading<Block> read = Record::Read<Block>(tree, Record::Blocks);
    std::string why = read ? "" : std::move(read.why);
    KeepForThisFrame(std::exchange(block_, std::make_shared<const Block>(std::move(read).OrDefault())));
    return why;
  }
  std::shared_ptr<const Block> block_ = std::make_shared<const Block>();
};
