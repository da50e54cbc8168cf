#pragma once
#include "app/activity/documents/DocPages.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/Readable.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/RuntimeMadeObject.h"

class DrawingFace;
class Label;
class QueltInteractable;

namespace Quelt::Creator {

// A thing that shows a page of a document on one of its faces. Whoever comes near can read it, or turn the page: for
// everybody or for themselves, as its block says.
//
//   if (QueltDocBoard* board = QueltDocBoard::Find(id)) board->ShowFromScript("pdf:12", 3);
class QueltDocBoard final : public PlacedFeature<QueltDocBoard, DocBoardBlock>, public Readable {
 public:
  static constexpr const char *PageKey = "dp.", *DocKey = "dd.";  // of the room, with the board's id
  static constexpr float Unit = 0.001f;                           // metres

  static inline PerRun<Event<>> Changed;  // one came, went or has another block

  bool IsFixed() const override { return false; }
  std::string Doc() const;                      // the reference; empty: none
  int Page() const;                             // from 1, on this device
  int PageCount() const { return pageCount_; }  // 0 while it isn't drawn yet

  bool MayTurn() const;
  void Turn(int page);
  void Use();                                                  // as whoever stands before it does
  void ShowFromScript(const std::string& document, int page);  // for everybody; none: its own again
  std::optional<Words> ToRead() const override;
  static void Boot();

  void OnCreate() override;
  void OnBlock() override;
  void OnShown() override;
  void OnHidden() override;
  void OnDestroy() override;
  void OnMoved() override;
  void OnLateFrame() override;

 private:
  struct Wish {
    std::string id, doc;
    int page = 1;
    std::optional<std::vector<int>> from;  // where it stood for who turned it: one of these
    FIELDS(id, doc, page, UnlessNull(from))
  };
  static void HearTurn(RoomPlayer* by, const Wish& wish);
  static void HearShow(RoomPlayer* by, const Wish& wish);
  static void HearRoom(const RoomTable& changes);
  bool StandsAs(const Wish& wish) const;
  void Answered(int page);
  bool IsShared() const { return block().pagesFor == DocBoardBlock::Everyone && QueltCreatorNet::Online(); }
  int FirstPage() const { return std::max(block().page, 1); }
  void Look();
  void BuildFace();
  void Place();
  void KeepPrompt();
  bool IsAbovePicture() const;
  Task<> Draw(std::string document, int page, std::string key);
  void Put(const DocPages::View& view, int page);

  std::optional<DocBoardBlock> before_;  // the block, as it was
  Live<Ref<Box>> face_, area_;
  Live<Ref<::Label>> number_;
  Live<Ref<QueltInteractable>> prompt_;
  Live<Ref<DrawingFace>> hangsOn_;
  Bounds box_;
  Live<std::vector<int>> asked_;  // pages to which one has turned it, until the room says so
  std::string drawn_;             // what the face shows, or is about to
  std::string counted_;           // the document whose pages are counted
  std::string localOf_;           // the document in which one's own page was turned
  int localPage_ = 0, pageCount_ = 0, drawing_ = 0, content_ = -1;
  double again_ = 0;  // when to try again what could not be had; 0: never
  bool moved_ = false, look_ = false, here_ = false;
};

}  // namespace Quelt::Creator
