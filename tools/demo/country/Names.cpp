#include "country/Names.h"

namespace demo {

std::u16string TownName(Chance&, bool isCyrillic, uint32_t) { return isCyrillic ? u"Заречное" : u"Kamengrad"; }

}  // namespace demo
