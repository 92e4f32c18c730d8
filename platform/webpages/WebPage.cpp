/*
 * Turns XML text into an HTML string with libxml2 and libxslt. makeWebPage parses the text, takes
 * the stylesheet's name from its processing instruction, reads that file from the folder and
 * applies it. A step that fails hands on a null or an empty name, which ends in nothing being
 * returned.
 */
#include "platform/webpages/WebPage.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"

#include <libxslt/transform.h>
#include <libxslt/xsltutils.h>

#include <climits>
#include <memory>

namespace platform {

namespace {

template <auto Free> struct Freed {
    void operator()(auto* object) const { Free(object); }
};
using Document = std::unique_ptr<xmlDoc, Freed<xmlFreeDoc>>;
using Stylesheet = std::unique_ptr<xsltStylesheet, Freed<xsltFreeStylesheet>>;

Document parse(std::string_view xml, const char* encoding) {
    // xmlReadMemory takes the length as an int, so a longer text would be cut or turn negative.
    if (xml.size() > INT_MAX) return nullptr;
    return Document(xmlReadMemory(xml.data(), int(xml.size()), nullptr, encoding,
                                  XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
}

// Without its folders. Empty when the text names none.
std::string stylesheetOf(const xmlDoc& document) {
    constexpr std::string_view Key = "href=\"";
    for (const xmlNode* node = document.children; node; node = node->next) {
        if (node->type != XML_PI_NODE || !xmlStrEqual(node->name, BAD_CAST "xml-stylesheet") ||
            !node->content)
            continue;
        const std::string_view content = reinterpret_cast<const char*>(node->content);
        // Without the key, start is npos and start + 6 wraps round to 5. That search is harmless,
        // as the next line drops its result.
        const std::size_t start = content.find(Key), end = content.find('"', start + Key.size());
        if (start == content.npos || end == content.npos) continue;
        const std::string_view name = content.substr(start + Key.size(), end - start - Key.size());
        return fileNameOf(name);
    }
    return {};
}

Stylesheet readStylesheet(const std::string& name) {
    const std::optional<std::string> text = fileContent(name);
    Document document = text ? parse(*text, nullptr) : nullptr;
    Stylesheet stylesheet(document ? xsltParseStylesheetDoc(document.get()) : nullptr);
    // A failed parse leaves the document to us, a successful one takes it. Without the release it
    // would be freed twice.
    if (stylesheet) document.release(); // belongs to it now
    return stylesheet;
}

} // namespace

std::optional<std::string> makeWebPage(std::string_view xml, std::string_view folder) {
    // The encoding passed here overrules the one that the text declares, which no longer holds
    // after the conversion.
    const Document document = parse(toUtf8(xml), "UTF-8");
    const std::string name = document ? stylesheetOf(*document) : "";
    const Stylesheet stylesheet = name.empty() ? nullptr : readStylesheet(std::string(folder) + "/" + name);
    if (!stylesheet) return {};
    const Document page(xsltApplyStylesheet(stylesheet.get(), document.get(), nullptr));
    xmlChar* text = nullptr;
    int size = 0;
    // An empty result is reported as success with a null text, hence the last test.
    if (!page || xsltSaveResultToString(&text, &size, page.get(), stylesheet.get()) != 0 || !text) return {};
    const std::unique_ptr<xmlChar, Freed<[](xmlChar* t) { xmlFree(t); }>> freed(text);
    return std::string(reinterpret_cast<const char*>(text), std::size_t(size));
}

} // namespace platform
