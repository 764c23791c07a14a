from docs_mcp.server import main

main()
