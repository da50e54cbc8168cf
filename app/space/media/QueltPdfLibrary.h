#pragma once
#include "app/backend/records/SceneDocument.h"
#include "base/Task.h"
#include "engine/interface/graphics/Sprite.h"

class Image;

// The pages of documents as pictures. The backend draws them; it is asked once for each document, and what it said is
// kept for the run.
class QueltPdfLibrary {
 public:
  static constexpr const char* Route = "/documents/get";
  static constexpr int WaitSeconds = 90;
  using PageList = std::vector<QueltPdfPage>;  // in the order in which they are read

  static int DocOf(const TPDocument& record);  // 0: none
  // The element's properties for a board that is to show a record.
  static std::string Carrying(const TPDocument& record, std::string_view asked);
  static std::string TitleOf(int doc);  // empty until the backend has said it

  // Told at once where they are known, and none where there are none.
  static void Pages(int doc, Action<const PageList&> done);
  static const PageList* TryKnown(int doc);
  static void Remember(int doc, const PageList& pages);  // they came with something else
  static void Forget();

  // One page, or none. Without anybody to tell, it is only made ready.
  static void Picture(const std::string& url, Action<const Own<Sprite>&> done = {});
  static std::string Sharper(const std::string& url);  // of the same page with twice the pixels; empty: there is none
  static void Cover(int doc, Image& target, Action<bool> done = {});
  static std::string Saying(int page, int count);

 private:
  static PageList Sorted(PageList pages);
  static Task<> Ask(int doc);
};
