#pragma once

#include <map>
#include <string>
#include <vector>

#include "pdf_ops/joining/source_pdf.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// The form of an output, put together from the fields whose boxes stand on its pages. Fields of
// two files never become one, even when they are called the same.
class FormFields {
  public:
    explicit FormFields(QPDF& output) : output_(output) {}

    // `box` is the copy of `original`, the annotation that shows the field on its page. Values of
    // fields that stand on other pages only don't come along.
    void add(SourcePdf& source, QPDFObjectHandle original, QPDFObjectHandle box);

    // After the last field.
    void finish();

  private:
    struct Form {
        std::map<QPDFObjGen, QPDFObjectHandle> fields;  // copies by their originals
        std::map<std::string, std::string> font_names;  // where they had to change
        QPDFObjectHandle appearance;                    // for fields without one of their own
        bool renamed = false;                           // its scripts would find fields of another form
    };

    Form& form_of(SourcePdf& source);
    QPDFObjectHandle copy_field(SourcePdf& source, Form& form, QPDFObjectHandle original, int depth);
    void take_fonts(SourcePdf& source, Form& form, QPDFObjectHandle resources);
    [[nodiscard]] std::vector<QPDFObjectHandle> find_calculated();

    QPDF& output_;
    std::map<SourcePdf*, Form> forms_;
    std::vector<SourcePdf*> sources_;  // in the order of their first fields
    std::vector<QPDFObjectHandle> top_fields_;
    std::map<std::string, SourcePdf*> top_names_;
    QPDFObjectHandle fonts_ = QPDFObjectHandle::newDictionary();
    bool needs_appearances_ = false;
};

// Whether somebody has signed there with a certificate.
[[nodiscard]] bool is_signed_field(QPDFObjectHandle box);

}  // namespace lumora::pdf_ops
