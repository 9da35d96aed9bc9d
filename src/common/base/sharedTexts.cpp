#include "common/base/sharedTexts.h"

namespace TrelCommon {

const LxEmptyString LxEmptyString::EMPTY_VALUE __attribute__((init_priority(101)));
const LxBogusString LxBogusString::BOGUS_VALUE __attribute__((init_priority(101)));

}  // namespace TrelCommon
