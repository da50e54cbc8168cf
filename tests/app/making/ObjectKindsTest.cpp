/*
 * Checks how things are sorted into kinds: by the ending of an address, by a tool's number or
 * name, and by whether a tile is a plain shape. Each rule is tried with a table of inputs that
 * includes unknown, empty and null ones. The last test starts the app on a stage, because it needs
 * the translations.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/records/ToolBoxBTN.h"
#include "app/files/downloads/QueltObjectKinds.h"
#include "app/interface/kit/QueltLoc.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Kinds = QueltObjectKinds;

TEST(ObjectKinds, AddressesTellWhetherTheyArePictures) {
  struct Case {
    const char* address;
    bool notAPicture, undecodable;
  };
  // The ending is read without regard to case and before any "?" or "#", so "clip.MP4?w=2" is a
  // video and "a?b=c.mp4" is not. In "folder.mp4/file" the ending belongs to a folder and doesn't
  // count.
  for (const Case& it : {Case{"https://a.org/clip.MP4?w=2", true, false},
                         {"photo.webp", false, false},
                         {"scan.TIF#page2", false, true},
                         {"archive.tar.gz", false, false},
                         {"folder.mp4/file", false, false},
                         {"", false, false},
                         {"a?b=c.mp4", false, false},
                         {"x.jpg", false, false}}) {
    EXPECT_EQ(Kinds::NotAPicture(it.address), it.notAPicture) << it.address;
    EXPECT_EQ(Kinds::Undecodable(it.address), it.undecodable) << it.address;
  }
}

TEST(ObjectKinds, ToolsHaveTheirKind) {
  EXPECT_EQ(Kinds::OfTool(10), Kinds::Kind::Model);
  EXPECT_EQ(Kinds::OfTool(11), Kinds::Kind::SpawnPoint);
  for (int unknown : {12, -1}) EXPECT_EQ(Kinds::OfTool(unknown), Kinds::Kind::Other);
  EXPECT_EQ(Kinds::Of("PDF"), Kinds::Kind::Document);
  // Names must match to the letter: "PDF" is a document, "pdf" is not.
  for (const char* unknown : {"pdf", "myspawnpoint", ""}) EXPECT_EQ(Kinds::Of(unknown), Kinds::Kind::Other);
}

TEST(ObjectKinds, APlainShapeIsATileWithoutAFile) {
  struct Case {
    ToolBoxBTN tile;
    bool isShape;
    Kinds::Shape shape = Kinds::Shape::Cube;
  };
  // Indexes 0 to 2 are shapes, but a link or another type rules a tile out.
  for (const Case& it :
       {Case{{.builtinIndex = 0}, true}, Case{{.builtinIndex = 2}, true, Kinds::Shape::Capsule},
        Case{{.builtinIndex = 3}, false}, Case{{}, false}, Case{{.link = "a.glb", .builtinIndex = 1}, false},
        Case{{.objtype = ToolBoxBTN::myimage, .builtinIndex = 1}, false}}) {
    // Starts as a sphere, which no case expects, so the comparison shows that TryShape sets the
    // cube even when it refuses.
    auto shape = Kinds::Shape::Sphere;
    EXPECT_EQ(Kinds::TryShape(&it.tile, shape), it.isShape) << it.tile.builtinIndex;
    EXPECT_EQ(shape, it.shape) << it.tile.builtinIndex;
  }
  auto shape = Kinds::Shape::Sphere;
  EXPECT_FALSE(Kinds::TryShape(nullptr, shape));
}

TEST(ObjectKinds, EachHasANameAndAnyOtherNumberReadsAsOther) {
  Stage stage(StartQuelt);
  for (Kinds::Kind kind : Kinds::All) {
    // A missing translation gives back the key itself, so the two must differ in both languages.
    for (const char* language : {"en", "fr"}) EXPECT_NE(QueltLoc::GetIn(language, Kinds::Key(kind)), Kinds::Key(kind));
  }
  for (int value : {18, -1}) EXPECT_EQ(Kinds::Art(static_cast<Kinds::Kind>(value)), "layers_lg");
}
