# The models lie inside the executable: nothing to install, nothing to verify at run time.

.macro model name, file
    .global lumora_model_\name
    .global lumora_model_\name\()_end
    .hidden lumora_model_\name
    .hidden lumora_model_\name\()_end
    .balign 64
lumora_model_\name:
    .incbin "\file"
lumora_model_\name\()_end:
.endm

    .section .rodata
    model layout, "pp-doclayout-s.onnx"
    model table, "slanet_plus.onnx"
    model lines, "line-reader-8bit.onnx"
    model print, "print-finder.onnx"
    model people, "people.onnx"

    .section .note.GNU-stack, "", %progbits
