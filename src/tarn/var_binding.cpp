// tarn/var_binding.cpp
#include "tarn/var_binding.h"

#include "core/files/parse.h"
#include "core/text/text.h"

namespace {

void Set(int32_t* number, std::string_view text) { *number = parse_Int(text); }
void Set(bool* flag, std::string_view text) { *flag = parse_Int(text) != 0; }
void Set(float* real, std::string_view text) { *real = static_cast<float>(parse_Real(text)); }
void Set(TarnText field, std::string_view text) { *field.text = text.substr(0, field.most); }

std::string Text(const int32_t* number) { return std::to_string(*number); }
std::string Text(const bool* flag) { return *flag ? "1" : "0"; }
std::string Text(const float* real) { return text_Format("%f", {*real}); }
std::string Text(TarnText field) { return field.text->substr(0, field.most); }

}  // namespace

void TarnVarBinding::SetFromText(std::string_view text) const {
    std::visit([&](auto field) { Set(field, text); }, variable);
}

std::string TarnVarBinding::ToText() const {
    return std::visit([](auto field) { return Text(field); }, variable);
}
