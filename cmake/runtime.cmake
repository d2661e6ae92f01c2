# The two libraries that the program loads at run time. tools/setup puts them into a
# cache outside the build tree; the digests of what lies there become part of the build,
# and the program refuses to load anything else.
if(NOT "$ENV{LUMORA_CACHE}" STREQUAL "")
    set(runtime_default $ENV{LUMORA_CACHE})
elseif(NOT "$ENV{XDG_CACHE_HOME}" STREQUAL "")
    set(runtime_default $ENV{XDG_CACHE_HOME}/lumora-ocr)
else()
    set(runtime_default $ENV{HOME}/.cache/lumora-ocr)
endif()
set(LUMORA_RUNTIME ${runtime_default} CACHE PATH "Folder with include/ and lib/ of the run-time libraries")

foreach(library libonnxruntime.so libpdfium.so)
    if(NOT EXISTS ${LUMORA_RUNTIME}/lib/${library})
        message(FATAL_ERROR "${LUMORA_RUNTIME}/lib/${library} is missing: run tools/setup")
    endif()
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${LUMORA_RUNTIME}/lib/${library})
endforeach()
file(SHA256 ${LUMORA_RUNTIME}/lib/libonnxruntime.so ONNXRUNTIME_SHA256)
file(SHA256 ${LUMORA_RUNTIME}/lib/libpdfium.so PDFIUM_SHA256)
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/include/generated/runtime_digests.h CONTENT
"#pragma once

#define LUMORA_ONNXRUNTIME_SHA256 \"@ONNXRUNTIME_SHA256@\"
#define LUMORA_PDFIUM_SHA256 \"@PDFIUM_SHA256@\"
" @ONLY)

add_library(onnxruntime_headers INTERFACE)
target_include_directories(onnxruntime_headers SYSTEM INTERFACE ${LUMORA_RUNTIME}/include)

# The libraries stand beside the executable, where the program looks for them.
foreach(library libonnxruntime.so libpdfium.so)
    file(COPY_FILE ${LUMORA_RUNTIME}/lib/${library} ${PROJECT_BINARY_DIR}/${library} ONLY_IF_DIFFERENT)
endforeach()
