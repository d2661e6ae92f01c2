#pragma once

#include "store/records.h"

namespace lumora::document {

// Offices that sign by computer put who signed and when above the letterhead, in small print, often with
// the emblem of the state beside it. All of that becomes a stamp: seen where it lies, but no text of the
// page, which would begin lower than on paper.
void lift_signing_notes(Page& page);

}  // namespace lumora::document
