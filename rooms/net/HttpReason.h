#pragma once

// The words that go with a status: newer versions of HTTP send none, and texts are compared with them.
const char* HttpReason(int status);
