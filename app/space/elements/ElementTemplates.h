#pragma once

// What elements are made from, by the names that go through the room.
void AddElementTemplates();
